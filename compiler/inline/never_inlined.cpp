// Methods that stay calls in every machine's class library. Many are of larger ones than that in classes/.

#include <algorithm>
#include <string_view>

#include "inline/callees.h"

struct Excluded {
    std::string_view class_name, name, signature;
};
static constexpr Excluded never_inlined[] = {
    // by class name
    {"java/applet/Applet", "init", "()V"},
    {"java/applet/Applet", "start", "()V"},
    {"java/applet/Applet", "stop", "()V"},
    {"java/awt/AWTEventMulticaster", "remove", "(Ljava/util/EventListener;)Ljava/util/EventListener;"},
    {"java/awt/Color", "getRGB", "()I"},
    {"java/awt/Color", "brighter", "()Ljava/awt/Color;"},
    {"java/awt/Color", "darker", "()Ljava/awt/Color;"},
    {"java/awt/Dialog", "show", "()V"},
    {"java/awt/Frame", "remove", "(Ljava/awt/MenuComponent;)V"},
    {"java/awt/Frame", "setMenuBar", "(Ljava/awt/MenuBar;)V"},
    {"java/awt/Frame", "setTitle", "(Ljava/lang/String;)V"},
    {"java/awt/Menu", "addNotify", "()V"},
    {"java/awt/TextComponent", "eventEnabled", "(Ljava/awt/AWTEvent;)Z"},
    {"java/awt/Window", "processWindowEvent", "(Ljava/awt/event/WindowEvent;)V"},
    {"java/awt/Window", "show", "()V"},
    {"java/awt/Window", "toFront", "()V"},
    {"java/awt/image/ImageFilter", "getFilterInstance",
     "(Ljava/awt/image/ImageConsumer;)Ljava/awt/image/ImageFilter;"},
    {"java/io/DataOutputStream", "flush", "()V"},
    {"java/io/File", "canRead", "()Z"},
    {"java/io/File", "exists", "()Z"},
    {"java/io/File", "isDirectory", "()Z"},
    {"java/io/File", "getAbsolutePath", "()Ljava/lang/String;"},
    {"java/io/File", "getParent", "()Ljava/lang/String;"},
    {"java/io/File", "getPath", "()Ljava/lang/String;"},
    {"java/io/File", "getName", "()Ljava/lang/String;"},
    {"java/io/File", "length", "()J"},
    {"java/io/File", "list", "()[Ljava/lang/String;"},
    {"java/io/File", "mkdir", "()Z"},
    {"java/io/ObjectInputStream", "resolveClass", "(Ljava/io/ObjectStreamClass;)Ljava/lang/Class;"},
    {"java/io/PrintStream", "println", "()V"},
    {"java/io/PrintStream", "println", "(Ljava/lang/String;)V"},
    {"java/lang/Thread", "interrupt", "()V"},
    {"java/lang/Throwable", "getMessage", "()Ljava/lang/String;"},
    {"java/lang/Throwable", "printStackTrace", "()V"},
    {"java/lang/Throwable", "printStackTrace", "(Ljava/io/PrintStream;)V"},
    {"java/lang/Throwable", "toString", "()Ljava/lang/String;"},
    {"java/net/Socket", "close", "()V"},
    {"java/net/Socket", "getInetAddress", "()Ljava/net/InetAddress;"},
    {"java/net/Socket", "getInputStream", "()Ljava/io/InputStream;"},
    {"java/net/Socket", "getOutputStream", "()Ljava/io/OutputStream;"},
    {"java/net/Socket", "setTcpNoDelay", "(Z)V"},
    {"java/util/Data", "toString", "()Ljava/lang/String;"},
    {"java/util/Hashtable", "keys", "()Ljava/util/Enumeration;"},
    {"java/util/Hashtable", "remove", "(Ljava/lang/Object;)Ljava/lang/Object;"},
    {"java/util/Hashtable", "put", "(Ljava/lang/Object;Ljava/lang/Object;)Ljava/lang/Object;"},
    {"java/util/Properties", "load", "(Ljava/io/InputStream;)V"},
    {"java/util/Vector", "clone", "()Ljava/lang/Object;"},
    {"sun/awt/windows/WWindowPeer", "setResizable", "(Z)V"},
    {"sun/tools/java/Environment", "resolveName", "(Lsun/tools/java/Identifier;)Lsun/tools/java/Identifier;"},
    {"sun/tools/java/Type", "getArgumentTypes", "()[Lsun/tools/java/Type;"},
    {"sun/tools/java/Type", "getClassName", "()Lsun/tools/java/Identifier;"},
    {"sun/tools/java/Type", "getElementType", "()Lsun/tools/java/Type;"},
    {"sun/tools/java/Type", "getReturnType", "()Lsun/tools/java/Type;"},
    {"sun/tools/tree/Expression", "precedence", "()I"},
    {"sun/tools/tree/Expression", "order", "()Lsun/tools/tree/Expression;"},
};

static constexpr auto class_before = [](const Excluded &a, const Excluded &b) {
    return a.class_name < b.class_name;
};
static_assert(std::is_sorted(std::begin(never_inlined), std::end(never_inlined), class_before));

bool check_not_inline_table(methodblock *mb) {
    if (Is_inline_disable_mb(mb)) return false;
    const auto [first, last] = std::equal_range(std::begin(never_inlined), std::end(never_inlined),
                                                Excluded{mb->fb.clazz->name, {}, {}}, class_before);
    const bool is_listed = std::any_of(first, last, [&](const Excluded &e) {
        return e.name == mb->fb.name && e.signature == mb->fb.signature;
    });
    if (is_listed) forbid_inlining(mb);
    return !is_listed;
}
