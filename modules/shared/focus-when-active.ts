// A page that has just loaded wants the user's keys. When they have gone on to another tab meanwhile, it gets them with its turn.

export function focusWhenActive(focus: () => void): void {
  if (document.hasFocus()) focus()
  else window.addEventListener('focus', () => focus(), { once: true })
}
