# For scripts at the top of the repository, which source it: installs what is missing and builds.
#
# Says nothing on standard output, and nothing at all when there is nothing to do. What the tools say goes to log files in
# build/.

root=$(cd "${BASH_SOURCE[0]%/*}/.." && pwd -P)
mkdir -p "$root/build" 2>/dev/null && [[ -w $root/build ]] || {
    echo "You may not write to $root/build, where all that is built goes: take a copy of your own." >&2
    exit 1
}

trap 'trap - INT; kill -INT $$' INT  # an interrupted ninja ends as if the build had failed

# Without it the Java compiler finds no file whose path has letters beyond English ones.
[[ ${LC_ALL:-${LC_CTYPE:-$LANG}} == *[Uu][Tt][Ff]* ]] || export LC_ALL=C.UTF-8

# install PACKAGE...
install() {
    local as_root=() log=$root/build/install.log lock
    [[ $(id -u) -eq 0 ]] || as_root=(sudo)
    echo "Installing $*: this takes a few minutes." >&2
    exec {lock}>"$root/build/install.lock"
    flock "$lock"  # several calls may begin together
    # In one call, so that `sudo` asks once.
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive sh -c '
        dpkg --configure -a  # what an interrupted call left
        apt-get update  # fails, too, when a source fails that is not needed here
        apt-get install -y --no-install-recommends "$@"' sh "$@" >"$log" 2>&1 || {
        tail -n 5 "$log" >&2
        echo "Could not install what is missing; all messages are in $log. As root: apt-get install $*" >&2
        exit 1
    }
    exec {lock}>&-
}

# install_missing: the Debian packages for every tool that is not there. Sets `emulator`, the command that runs 32-bit
# programs: none where the kernel runs them itself.
install_missing() {
    local packages=()
    command -v g++ >/dev/null || packages+=(g++)
    compgen -G "$root/build/*/built" >/dev/null ||
        g++ -m32 -x c++ -fsyntax-only - <<< "#include <cstddef>" 2>/dev/null || packages+=(g++-multilib)
    command -v cmake >/dev/null || packages+=(cmake)
    command -v ninja >/dev/null || packages+=(ninja-build)
    # An interrupted installation leaves `ecj` without the `java` that runs it.
    command -v ecj >/dev/null && command -v java >/dev/null || packages+=(ecj)
    command -v jasmin >/dev/null || packages+=(jasmin-sable)
    command -v python3 >/dev/null || packages+=(python3)
    [[ ${#packages[@]} -eq 0 ]] || install "${packages[@]}"

    # Where Debian splits the source compiler in two (from 13 on), its command finds only one half.
    local jars=/usr/share/java/eclipse-jdt-core
    [[ ! -f $jars-compiler-batch.jar ]] || export FORCE_CLASSPATH=$jars.jar:$jars-compiler-batch.jar

    emulator=()
    if ! /lib/ld-linux.so.2 --version >/dev/null 2>&1; then
        command -v qemu-i386 >/dev/null || install qemu-user
        emulator=(qemu-i386)
    fi
}

# build_failed LOG WORDS: shows what the tool said from the first line on that begins with one of these, separated by |.
build_failed() {
    sed -nE "/^($2)/,\$p" "$1" | head -n 40 >&2
    echo "The build failed; all messages are in $1" >&2
    exit 1
}

# Whether `folder` holds `what` as the sources are now.
is_built() {
    local last=
    [[ ! -f $folder/built || ! -x $folder/morav ]] || read -r last <"$folder/built"
    [[ $last == "$what" && -z $(find "$root" -mindepth 1 \( -path "$root/build" -o -name .git \) -prune -o \
        -newer "$folder/built" -print -quit) ]]
}

# build KIND TARGET... -- CMAKE_OPTION...: builds into build/KIND.
build() {
    local folder=$root/build/$1 log=$root/build/$1.log targets=()
    shift
    while [[ $# -gt 0 && $1 != -- ]]; do targets+=("$1"); shift; done
    shift
    set -- "$@" -DCMAKE_CXX_COMPILER=g++  # whatever CXX says
    [[ -z $WARNINGS_ARE_ERRORS ]] || set -- "$@" -DCMAKE_COMPILE_WARNING_AS_ERROR=ON
    # `built` is as old as the start of the last build that ended well. Ninja takes longer to see that nothing has changed.
    local what="$root ${targets[*]} $*" lock
    ! is_built || return 0
    exec {lock}>"$folder.lock"
    if ! flock -n "$lock"; then  # several calls may begin together
        echo "Waiting for another call that is building, too." >&2
        flock "$lock"
        ! is_built || { exec {lock}>&-; return 0; }
    fi
    # The folder of a checkout that was copied or moved would build the old place.
    [[ -f $folder/build.ninja && $(cat "$folder/configured" 2>/dev/null) == "$root $*" ]] || rm -rf "$folder"
    # Also after an interrupted build and when the checkout was updated, but not for a changed program alone.
    [[ -z $(find "$root"/{CMakeLists.txt,classes,compiler,host,machine} -newer "$folder/built" -print -quit 2>&1) ]] ||
        echo "Building into ${folder#"$root"/}: this may take a few minutes." >&2
    if [[ ! -f $folder/configured ]]; then
        cmake -G Ninja -S "$root" -B "$folder" "$@" >"$log" 2>&1 || build_failed "$log" "CMake Error"
        echo "$root $*" >"$folder/configured"
    fi
    echo "$what" >"$folder/built.new"
    ninja -C "$folder" "${targets[@]}" >"$log" 2>&1 || build_failed "$log" "FAILED|ninja: error"
    mv "$folder/built.new" "$folder/built"
    exec {lock}>&-
}

# build_tests: what `./check` runs, into build/debug.
build_tests() { build debug all programs -- -DCMAKE_BUILD_TYPE=Debug -DKESTR_DEBUG=ON; }
