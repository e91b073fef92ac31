// Shortcuts as menus write them ("Control+Shift+S"), as pages report them, and as people read them.

const PARTS = /^((?:(?:Control|Alt|Shift)\+)*)(.+)$/
const MODIFIER = /^(?:Control|Shift|Alt|Meta|AltGraph|CapsLock|Dead)$/
const TEXT_EDITING =
  /^Control\+(?:Alt\+)?(?:[ACVXYZ]|Shift\+[VZ]|(?:Shift\+)?(?:Arrow\w+|Home|End|Backspace|Enter|PageUp|PageDown)|Delete|Insert)$/
const NAMES: Record<string, string> = { ArrowLeft: '←', ArrowUp: '↑', ArrowRight: '→', ArrowDown: '↓', Delete: 'Del', Escape: 'Esc' }

/** The name by which a page reports the press (see keys.ts). */
export function chordOf(shortcut: string): string {
  const { modifiers, key } = partsOf(shortcut)
  // Which symbols need Shift differs between keyboards.
  const isSymbol = /^[^\p{L}\d]$/u.test(key)
  const wanted = ['Control', 'Alt', ...(isSymbol ? [] : ['Shift'])].filter(name => modifiers.includes(name))
  return [...wanted, key === '+' ? '=' : key].join('+')
}

/** What a key press may be called, best name first: "Control+Shift+S", "F11", "Alt+Ф". "Control" is Command on macOS. */
export function chordsOf(event: KeyboardEvent, isMac: boolean): string[] {
  if (event.isComposing || event.getModifierState('AltGraph') || MODIFIER.test(event.key)) return []
  const isCharacter = /^.$/u.test(event.key)
  const isLetter = /^\p{L}$/u.test(event.key)
  const names = [isCharacter ? characterName(event.key) : event.key]
  // Keyboards of other scripts have no Latin letters, and some have digits only with Shift: there the key's place counts.
  const place = /^(?:Key([A-Z])|Digit(\d))$/.exec(event.code)
  if (place?.[2] || (place && !/^[\x20-\x7E]$/.test(event.key))) names.push(place[1] ?? place[2]!)
  const chords = names.map((name, index) => {
    // Digits that need Shift, as on French keyboards, are still told from those without it.
    const isSymbol = index === 0 && isCharacter && !isLetter && !/^[ \d]$/.test(event.key)
    return [(isMac ? event.metaKey : event.ctrlKey) && 'Control', event.altKey && 'Alt', event.shiftKey && !isSymbol && 'Shift', name]
      .filter(Boolean)
      .join('+')
  })
  return [...new Set(chords)]
}

/** Editing, moving and selecting, which text fields do themselves. */
export function isTextEditing(chord: string): boolean {
  return TEXT_EDITING.test(chord)
}

export function shownShortcut(shortcut: string, isMac: boolean): string {
  const { modifiers, key } = partsOf(shortcut)
  const name = key === '=' ? '+' : (NAMES[key] ?? key)
  const shown = (names: readonly [string, string][]) => names.filter(([modifier]) => modifiers.includes(modifier)).map(([, text]) => text)
  return isMac
    ? `${shown([
        ['Alt', '⌥'],
        ['Shift', '⇧'],
        ['Control', '⌘'],
      ]).join('')}${name}`
    : [
        ...shown([
          ['Control', 'Ctrl'],
          ['Alt', 'Alt'],
          ['Shift', 'Shift'],
        ]),
        name,
      ].join('+')
}

/** Plus shares its key with the equals sign on many keyboards, and both mean "larger". */
function characterName(key: string): string {
  if (key === ' ') return 'Space'
  return key === '+' ? '=' : key.toUpperCase()
}

function partsOf(shortcut: string): { modifiers: string; key: string } {
  const [, modifiers = '', key = ''] = PARTS.exec(shortcut)!
  return { modifiers, key: /^.$/u.test(key) ? key.toUpperCase() : key }
}
