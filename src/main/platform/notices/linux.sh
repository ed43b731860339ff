# shellcheck shell=sh

# Shows a notice, and prints `default` after a click on it. GNOME opens the program itself, by its entry. The desktop is asked
# for its name each time: the student may have changed it since a reminder was planned.
show_on_linux() {
  app=$1 entry=$2 title=$3 body=$4
  server=$(ask org.freedesktop.Notifications GetServerInformation) || [ $? -eq 127 ] || return
  set -- --app-name="$app" --icon="$entry" --hint=string:desktop-entry:"$entry" -- "$title" "$body"
  case $server in
  *'"gnome-shell" "GNOME" "3.'* | *'"gnome-shell" "GNOME" "4'[0-5].*)
    notify-send "$@"
    return
    ;;
  *'"gnome-shell"'*)
    # It takes all notices of a program away when the sender of the first one ends, but not those that its shell is sent
    # directly. These have none of the escapes that notify-send reads.
    body=$(printf %b "$body")
    ask org.gnome.Shell Notify 'susssasa{sv}i' -- "$app" 0 "$entry" "$title" "$body" 0 1 desktop-entry s "$entry" -1 &&
      return
    ;;
  esac
  notify-send --action=default="$app" --version >/dev/null 2>&1 && set -- --action=default="$app" "$@" # since 0.8
  timeout --preserve-status 1h notify-send "$@" # some desktops keep a notice for days
}

ask() {
  name=$1
  shift
  busctl --user call "$name" /org/freedesktop/Notifications org.freedesktop.Notifications "$@"
}
