// Moves the keyboard between fields without the document's notice.

const FOCUS_EVENTS = ['focus', 'blur', 'focusin', 'focusout'] as const

let isQuiet = false

/** To be called before anybody else listens. */
export function keepFocusQuiet(): void {
  for (const name of FOCUS_EVENTS) addEventListener(name, event => isQuiet && event.stopImmediatePropagation(), true)
}

export function quietly(moveKeyboard: () => void): void {
  isQuiet = true
  moveKeyboard()
  isQuiet = false
}

/** Answers what gives the keyboard back to the field that has it, with its cursor. */
export function wayBackTo(field: HTMLElement): () => void {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection()!
  return () => {
    quietly(() => field.focus({ preventScroll: true }))
    // Other fields remember it by themselves.
    if (field.isContentEditable && anchorNode && focusNode)
      getSelection()!.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
  }
}
