#!/bin/sh
# Installs this copy of Zelvora for the current user: ./install.sh [FOLDER]
set -eu
here=$(dirname -- "$(readlink -f -- "$0")")
root=${1:-"$HOME/.local/opt/zelvora"}

if ! "${ZELVORA_NODE:-node}" -e 'process.exit(parseInt(process.versions.node) < 20 ? 1 : 0)' 2>/dev/null; then
  echo 'Zelvora needs Node 20 or later. Install it, then run this again.' >&2
  exit 1
fi
version=$("${ZELVORA_NODE:-node}" -p 'JSON.parse(fs.readFileSync(process.argv[1])).version' "$here/release.json")

# The version appears under its name only when it is whole, and the link always leads somewhere.
mkdir -p "$root/versions"
root=$(cd -- "$root" && pwd)
rm -rf "$root/versions/.new"
cp -R "$here" "$root/versions/.new"
rm -rf "$root/versions/$version"
mv "$root/versions/.new" "$root/versions/$version"
ln -sfn "versions/$version" "$root/current.next"
mv -fT "$root/current.next" "$root/current"

# The desktop's menu may find an older Node than this terminal, or none.
ln -sfn "$("${ZELVORA_NODE:-node}" -p process.execPath)" "$root/node"

# The menu entry. Each start of the application writes it again, with all that it handles.
entries=${XDG_DATA_HOME:-"$HOME/.local/share"}/applications
command=$root/current/zelvora
case $command in *[!A-Za-z0-9/._-]*) command="\"$command\"" ;; esac
mkdir -p "$entries"
printf '%s\n' '[Desktop Entry]' 'Type=Application' 'Name=Zelvora' "Exec=$command" \
  "Icon=$root/current/renderer/icon.svg" >"$entries/zelvora.desktop"

echo "Zelvora $version is installed. Close Zelvora if it is open, then start it from the menu or with: $root/current/zelvora"
