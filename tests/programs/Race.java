// compiles: Race..m\d 200
// run: VORL_COMPILEOPT=NINLINING
// run: VORL_COMPILEOPT=NINLINING VORL_INJECT=all

/** Two threads run into the same 200 fresh methods; each method calls the next. */
class Race extends Thread {
    static int ready;
    final int start;
    int result;

    Race(int start) { this.start = start; }

    public void run() {
        synchronized (Race.class) {
            ++ready;
            Race.class.notifyAll();
            while (ready < 2) {
                try {
                    Race.class.wait();
                } catch (InterruptedException e) {
                    return;
                }
            }
        }
        result = m0(start);
    }

    public static void main(String[] args) throws InterruptedException {
        Race a = new Race(1), b = new Race(2);
        a.start();
        b.start();
        a.join();
        b.join();
        System.out.println(a.result + " " + b.result);
    }

    static int m0(int x) { return m1(x + 0) * 3 ^ x; }  static int m1(int x) { return m2(x + 1) * 3 ^ x; }
    static int m2(int x) { return m3(x + 2) * 3 ^ x; }  static int m3(int x) { return m4(x + 3) * 3 ^ x; }
    static int m4(int x) { return m5(x + 4) * 3 ^ x; }  static int m5(int x) { return m6(x + 5) * 3 ^ x; }
    static int m6(int x) { return m7(x + 6) * 3 ^ x; }  static int m7(int x) { return m8(x + 0) * 3 ^ x; }
    static int m8(int x) { return m9(x + 1) * 3 ^ x; }  static int m9(int x) { return m10(x + 2) * 3 ^ x; }
    static int m10(int x) { return m11(x + 3) * 3 ^ x; }  static int m11(int x) { return m12(x + 4) * 3 ^ x; }
    static int m12(int x) { return m13(x + 5) * 3 ^ x; }  static int m13(int x) { return m14(x + 6) * 3 ^ x; }
    static int m14(int x) { return m15(x + 0) * 3 ^ x; }  static int m15(int x) { return m16(x + 1) * 3 ^ x; }
    static int m16(int x) { return m17(x + 2) * 3 ^ x; }  static int m17(int x) { return m18(x + 3) * 3 ^ x; }
    static int m18(int x) { return m19(x + 4) * 3 ^ x; }  static int m19(int x) { return m20(x + 5) * 3 ^ x; }
    static int m20(int x) { return m21(x + 6) * 3 ^ x; }  static int m21(int x) { return m22(x + 0) * 3 ^ x; }
    static int m22(int x) { return m23(x + 1) * 3 ^ x; }  static int m23(int x) { return m24(x + 2) * 3 ^ x; }
    static int m24(int x) { return m25(x + 3) * 3 ^ x; }  static int m25(int x) { return m26(x + 4) * 3 ^ x; }
    static int m26(int x) { return m27(x + 5) * 3 ^ x; }  static int m27(int x) { return m28(x + 6) * 3 ^ x; }
    static int m28(int x) { return m29(x + 0) * 3 ^ x; }  static int m29(int x) { return m30(x + 1) * 3 ^ x; }
    static int m30(int x) { return m31(x + 2) * 3 ^ x; }  static int m31(int x) { return m32(x + 3) * 3 ^ x; }
    static int m32(int x) { return m33(x + 4) * 3 ^ x; }  static int m33(int x) { return m34(x + 5) * 3 ^ x; }
    static int m34(int x) { return m35(x + 6) * 3 ^ x; }  static int m35(int x) { return m36(x + 0) * 3 ^ x; }
    static int m36(int x) { return m37(x + 1) * 3 ^ x; }  static int m37(int x) { return m38(x + 2) * 3 ^ x; }
    static int m38(int x) { return m39(x + 3) * 3 ^ x; }  static int m39(int x) { return m40(x + 4) * 3 ^ x; }
    static int m40(int x) { return m41(x + 5) * 3 ^ x; }  static int m41(int x) { return m42(x + 6) * 3 ^ x; }
    static int m42(int x) { return m43(x + 0) * 3 ^ x; }  static int m43(int x) { return m44(x + 1) * 3 ^ x; }
    static int m44(int x) { return m45(x + 2) * 3 ^ x; }  static int m45(int x) { return m46(x + 3) * 3 ^ x; }
    static int m46(int x) { return m47(x + 4) * 3 ^ x; }  static int m47(int x) { return m48(x + 5) * 3 ^ x; }
    static int m48(int x) { return m49(x + 6) * 3 ^ x; }  static int m49(int x) { return m50(x + 0) * 3 ^ x; }
    static int m50(int x) { return m51(x + 1) * 3 ^ x; }  static int m51(int x) { return m52(x + 2) * 3 ^ x; }
    static int m52(int x) { return m53(x + 3) * 3 ^ x; }  static int m53(int x) { return m54(x + 4) * 3 ^ x; }
    static int m54(int x) { return m55(x + 5) * 3 ^ x; }  static int m55(int x) { return m56(x + 6) * 3 ^ x; }
    static int m56(int x) { return m57(x + 0) * 3 ^ x; }  static int m57(int x) { return m58(x + 1) * 3 ^ x; }
    static int m58(int x) { return m59(x + 2) * 3 ^ x; }  static int m59(int x) { return m60(x + 3) * 3 ^ x; }
    static int m60(int x) { return m61(x + 4) * 3 ^ x; }  static int m61(int x) { return m62(x + 5) * 3 ^ x; }
    static int m62(int x) { return m63(x + 6) * 3 ^ x; }  static int m63(int x) { return m64(x + 0) * 3 ^ x; }
    static int m64(int x) { return m65(x + 1) * 3 ^ x; }  static int m65(int x) { return m66(x + 2) * 3 ^ x; }
    static int m66(int x) { return m67(x + 3) * 3 ^ x; }  static int m67(int x) { return m68(x + 4) * 3 ^ x; }
    static int m68(int x) { return m69(x + 5) * 3 ^ x; }  static int m69(int x) { return m70(x + 6) * 3 ^ x; }
    static int m70(int x) { return m71(x + 0) * 3 ^ x; }  static int m71(int x) { return m72(x + 1) * 3 ^ x; }
    static int m72(int x) { return m73(x + 2) * 3 ^ x; }  static int m73(int x) { return m74(x + 3) * 3 ^ x; }
    static int m74(int x) { return m75(x + 4) * 3 ^ x; }  static int m75(int x) { return m76(x + 5) * 3 ^ x; }
    static int m76(int x) { return m77(x + 6) * 3 ^ x; }  static int m77(int x) { return m78(x + 0) * 3 ^ x; }
    static int m78(int x) { return m79(x + 1) * 3 ^ x; }  static int m79(int x) { return m80(x + 2) * 3 ^ x; }
    static int m80(int x) { return m81(x + 3) * 3 ^ x; }  static int m81(int x) { return m82(x + 4) * 3 ^ x; }
    static int m82(int x) { return m83(x + 5) * 3 ^ x; }  static int m83(int x) { return m84(x + 6) * 3 ^ x; }
    static int m84(int x) { return m85(x + 0) * 3 ^ x; }  static int m85(int x) { return m86(x + 1) * 3 ^ x; }
    static int m86(int x) { return m87(x + 2) * 3 ^ x; }  static int m87(int x) { return m88(x + 3) * 3 ^ x; }
    static int m88(int x) { return m89(x + 4) * 3 ^ x; }  static int m89(int x) { return m90(x + 5) * 3 ^ x; }
    static int m90(int x) { return m91(x + 6) * 3 ^ x; }  static int m91(int x) { return m92(x + 0) * 3 ^ x; }
    static int m92(int x) { return m93(x + 1) * 3 ^ x; }  static int m93(int x) { return m94(x + 2) * 3 ^ x; }
    static int m94(int x) { return m95(x + 3) * 3 ^ x; }  static int m95(int x) { return m96(x + 4) * 3 ^ x; }
    static int m96(int x) { return m97(x + 5) * 3 ^ x; }  static int m97(int x) { return m98(x + 6) * 3 ^ x; }
    static int m98(int x) { return m99(x + 0) * 3 ^ x; }  static int m99(int x) { return m100(x + 1) * 3 ^ x; }
    static int m100(int x) { return m101(x + 2) * 3 ^ x; }  static int m101(int x) { return m102(x + 3) * 3 ^ x; }
    static int m102(int x) { return m103(x + 4) * 3 ^ x; }  static int m103(int x) { return m104(x + 5) * 3 ^ x; }
    static int m104(int x) { return m105(x + 6) * 3 ^ x; }  static int m105(int x) { return m106(x + 0) * 3 ^ x; }
    static int m106(int x) { return m107(x + 1) * 3 ^ x; }  static int m107(int x) { return m108(x + 2) * 3 ^ x; }
    static int m108(int x) { return m109(x + 3) * 3 ^ x; }  static int m109(int x) { return m110(x + 4) * 3 ^ x; }
    static int m110(int x) { return m111(x + 5) * 3 ^ x; }  static int m111(int x) { return m112(x + 6) * 3 ^ x; }
    static int m112(int x) { return m113(x + 0) * 3 ^ x; }  static int m113(int x) { return m114(x + 1) * 3 ^ x; }
    static int m114(int x) { return m115(x + 2) * 3 ^ x; }  static int m115(int x) { return m116(x + 3) * 3 ^ x; }
    static int m116(int x) { return m117(x + 4) * 3 ^ x; }  static int m117(int x) { return m118(x + 5) * 3 ^ x; }
    static int m118(int x) { return m119(x + 6) * 3 ^ x; }  static int m119(int x) { return m120(x + 0) * 3 ^ x; }
    static int m120(int x) { return m121(x + 1) * 3 ^ x; }  static int m121(int x) { return m122(x + 2) * 3 ^ x; }
    static int m122(int x) { return m123(x + 3) * 3 ^ x; }  static int m123(int x) { return m124(x + 4) * 3 ^ x; }
    static int m124(int x) { return m125(x + 5) * 3 ^ x; }  static int m125(int x) { return m126(x + 6) * 3 ^ x; }
    static int m126(int x) { return m127(x + 0) * 3 ^ x; }  static int m127(int x) { return m128(x + 1) * 3 ^ x; }
    static int m128(int x) { return m129(x + 2) * 3 ^ x; }  static int m129(int x) { return m130(x + 3) * 3 ^ x; }
    static int m130(int x) { return m131(x + 4) * 3 ^ x; }  static int m131(int x) { return m132(x + 5) * 3 ^ x; }
    static int m132(int x) { return m133(x + 6) * 3 ^ x; }  static int m133(int x) { return m134(x + 0) * 3 ^ x; }
    static int m134(int x) { return m135(x + 1) * 3 ^ x; }  static int m135(int x) { return m136(x + 2) * 3 ^ x; }
    static int m136(int x) { return m137(x + 3) * 3 ^ x; }  static int m137(int x) { return m138(x + 4) * 3 ^ x; }
    static int m138(int x) { return m139(x + 5) * 3 ^ x; }  static int m139(int x) { return m140(x + 6) * 3 ^ x; }
    static int m140(int x) { return m141(x + 0) * 3 ^ x; }  static int m141(int x) { return m142(x + 1) * 3 ^ x; }
    static int m142(int x) { return m143(x + 2) * 3 ^ x; }  static int m143(int x) { return m144(x + 3) * 3 ^ x; }
    static int m144(int x) { return m145(x + 4) * 3 ^ x; }  static int m145(int x) { return m146(x + 5) * 3 ^ x; }
    static int m146(int x) { return m147(x + 6) * 3 ^ x; }  static int m147(int x) { return m148(x + 0) * 3 ^ x; }
    static int m148(int x) { return m149(x + 1) * 3 ^ x; }  static int m149(int x) { return m150(x + 2) * 3 ^ x; }
    static int m150(int x) { return m151(x + 3) * 3 ^ x; }  static int m151(int x) { return m152(x + 4) * 3 ^ x; }
    static int m152(int x) { return m153(x + 5) * 3 ^ x; }  static int m153(int x) { return m154(x + 6) * 3 ^ x; }
    static int m154(int x) { return m155(x + 0) * 3 ^ x; }  static int m155(int x) { return m156(x + 1) * 3 ^ x; }
    static int m156(int x) { return m157(x + 2) * 3 ^ x; }  static int m157(int x) { return m158(x + 3) * 3 ^ x; }
    static int m158(int x) { return m159(x + 4) * 3 ^ x; }  static int m159(int x) { return m160(x + 5) * 3 ^ x; }
    static int m160(int x) { return m161(x + 6) * 3 ^ x; }  static int m161(int x) { return m162(x + 0) * 3 ^ x; }
    static int m162(int x) { return m163(x + 1) * 3 ^ x; }  static int m163(int x) { return m164(x + 2) * 3 ^ x; }
    static int m164(int x) { return m165(x + 3) * 3 ^ x; }  static int m165(int x) { return m166(x + 4) * 3 ^ x; }
    static int m166(int x) { return m167(x + 5) * 3 ^ x; }  static int m167(int x) { return m168(x + 6) * 3 ^ x; }
    static int m168(int x) { return m169(x + 0) * 3 ^ x; }  static int m169(int x) { return m170(x + 1) * 3 ^ x; }
    static int m170(int x) { return m171(x + 2) * 3 ^ x; }  static int m171(int x) { return m172(x + 3) * 3 ^ x; }
    static int m172(int x) { return m173(x + 4) * 3 ^ x; }  static int m173(int x) { return m174(x + 5) * 3 ^ x; }
    static int m174(int x) { return m175(x + 6) * 3 ^ x; }  static int m175(int x) { return m176(x + 0) * 3 ^ x; }
    static int m176(int x) { return m177(x + 1) * 3 ^ x; }  static int m177(int x) { return m178(x + 2) * 3 ^ x; }
    static int m178(int x) { return m179(x + 3) * 3 ^ x; }  static int m179(int x) { return m180(x + 4) * 3 ^ x; }
    static int m180(int x) { return m181(x + 5) * 3 ^ x; }  static int m181(int x) { return m182(x + 6) * 3 ^ x; }
    static int m182(int x) { return m183(x + 0) * 3 ^ x; }  static int m183(int x) { return m184(x + 1) * 3 ^ x; }
    static int m184(int x) { return m185(x + 2) * 3 ^ x; }  static int m185(int x) { return m186(x + 3) * 3 ^ x; }
    static int m186(int x) { return m187(x + 4) * 3 ^ x; }  static int m187(int x) { return m188(x + 5) * 3 ^ x; }
    static int m188(int x) { return m189(x + 6) * 3 ^ x; }  static int m189(int x) { return m190(x + 0) * 3 ^ x; }
    static int m190(int x) { return m191(x + 1) * 3 ^ x; }  static int m191(int x) { return m192(x + 2) * 3 ^ x; }
    static int m192(int x) { return m193(x + 3) * 3 ^ x; }  static int m193(int x) { return m194(x + 4) * 3 ^ x; }
    static int m194(int x) { return m195(x + 5) * 3 ^ x; }  static int m195(int x) { return m196(x + 6) * 3 ^ x; }
    static int m196(int x) { return m197(x + 0) * 3 ^ x; }  static int m197(int x) { return m198(x + 1) * 3 ^ x; }
    static int m198(int x) { return m199(x + 2) * 3 ^ x; }  static int m199(int x) { return x; }
}
