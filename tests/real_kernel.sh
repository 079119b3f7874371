#!/bin/bash
# tests/real_kernel.sh: runs unit tests and Java programs on a Linux kernel that runs 32-bit programs itself.
#
# The emulator that runs them elsewhere answers system calls, signals and segment tables in its own way. Here Debian's
# kernel does, started in an emulated machine with four processors. Installs and builds first what is missing; takes
# some minutes. The last line reads "N passed, N failed"; the status is 1 when any failed.

source "$(dirname "$(readlink -f "${BASH_SOURCE[0]}")")/../tools/build.sh" || exit 1

install_missing
build_tests
packages=()
command -v qemu-system-x86_64 >/dev/null || packages+=(qemu-system-x86)
command -v cpio >/dev/null || packages+=(cpio)
[[ -x /bin/busybox ]] || packages+=(busybox-static)
[[ ${#packages[@]} -eq 0 ]] || install "${packages[@]}"

build=$root/build/debug
kernel=$root/build/kernel
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
if ! ls "$kernel"/boot/vmlinuz-* >/dev/null 2>&1; then
    package=$(apt-cache depends linux-image-amd64 | awk '/Depends:/ { print $2; exit }')
    mkdir -p "$kernel"
    (cd "$work" && apt-get download "$package" &&
        dpkg --fsys-tarfile "$package"*.deb | tar -x -C "$kernel" --wildcards './boot/vmlinuz-*') >&2 || exit 1
fi

# The whole system is one archive: a shell, the 32-bit libraries, and the build, in the place that its programs know.
system=$work/system
mkdir -p "$system"/{bin,dev,proc,sys,tmp,lib} "$system$build/unit" "$system$root/tests/unit"
cp /bin/busybox "$system/bin/"
for name in sh cat mount cmp diff grep tail head timeout env uname rm poweroff; do
    ln -s busybox "$system/bin/$name"
done
for library in ld-linux.so.2 lib{c,m,stdc++}.so.6 libdl.so.2 libpthread.so.0 libgcc_s.so.1; do
    for folder in /lib32 /usr/lib32 /lib/i386-linux-gnu /usr/lib/i386-linux-gnu /lib; do
        [[ ! -e $folder/$library ]] || { cp -L "$folder/$library" "$system/lib/"; break; }
    done
done
cp "$build"/{morav,*.so} "$system$build/"
cp -r "$build"/{classes,programs} "$system$build/"
cp "$build"/unit/test_* "$system$build/unit/"
rm "$system$build/unit/test_encoders"   # asks a disassembler
rm "$system$build/unit/test_hierarchy"  # needs processors that see patched code at once; these end a block in the old one
strip "$system$build"/unit/test_*
cp -r "$root/tests/unit/forms" "$system$root/tests/unit/"

# A line for each run of a program: name, status, environment, arguments.
PYTHONPATH=$root/tests python3 - "$build" >"$system/runs" <<'END' || exit 1
import sys
from pathlib import Path
from run import all_programs

for program in all_programs(Path(sys.argv[1])):
    for variables, arguments in program.runs:
        settings = " ".join("=".join(pair) for pair in variables)
        print(program.source.stem, program.status, settings, " ".join(arguments), sep="|")
END

cat >"$system/init" <<'END'
#!/bin/sh
mount -t proc proc /proc
mount -t sysfs sys /sys
mount -t devtmpfs dev /dev
uname -srvm
cd "$BUILD"
passed=0 failed=0
for test in unit/test_*; do
    if timeout 300 ./$test >/tmp/out 2>/tmp/err </dev/null; then
        passed=$((passed + 1))
    else
        failed=$((failed + 1))
        echo "$test:"
        tail -n 5 /tmp/err
        tail -n 5 /tmp/out
    fi
done
while IFS='|' read -r name status settings arguments; do
    timeout 300 ./morav -int -cp programs $name $arguments >/tmp/interpreted 2>/dev/null </dev/null
    first=$?
    timeout 300 env $settings ./morav -cp programs $name $arguments >/tmp/out 2>/tmp/err </dev/null
    second=$?
    grep -v '^Skipped Compiling' /tmp/out >/tmp/compiled
    if [ $first = $status ] && [ $second = $status ] && cmp -s /tmp/interpreted /tmp/compiled; then
        passed=$((passed + 1))
    else
        failed=$((failed + 1))
        echo "$name $settings $arguments: status $first interpreted, $second compiled, $status expected"
        diff /tmp/interpreted /tmp/compiled | head -n 5
        tail -n 5 /tmp/err
    fi
done </runs
echo "$passed passed, $failed failed"
poweroff -f
END
chmod +x "$system/init"
(cd "$system" && find . | cpio -o -H newc 2>/dev/null | gzip -1) >"$work/archive"

# Left out: what the firmware says before the first line of `init`, and its colours. A range up to $ would hold each line
# back until the next one comes. The kernel hands words with "=" that it does not know to `init` as its environment.
qemu-system-x86_64 -m 4096 -smp 4 -cpu max -display none -serial stdio -monitor none -no-reboot \
    -kernel "$(ls "$kernel"/boot/vmlinuz-* | head -n 1)" -initrd "$work/archive" \
    -append "console=ttyS0 quiet panic=-1 BUILD=$build" </dev/null |
    sed -un 's/\r//g; s/\x1b\[[0-9;?]*[a-zA-Z]//g; /reboot: Power down/d; /Linux /,/\r/p' | tee "$work/log"
grep -q ' passed, 0 failed$' "$work/log"
