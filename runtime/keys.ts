// The keys of a page that belong to the program's menus: they are taken before the page sees them. What is left over never
// reaches the browser, which would open tabs, print or go back.

/** What a key press may be called, best name first: "Control+Shift+S", "F11", "Alt+Ф". "Control" is Command on macOS. */
function chordsOf(event: KeyboardEvent): string[] {
  if (event.isComposing || event.getModifierState('AltGraph') || MODIFIER.test(event.key)) return []
  const isCharacter = /^.$/u.test(event.key)
  const isLetter = /^\p{L}$/u.test(event.key)
  const names = [isCharacter ? characterName(event.key) : event.key]
  // Keyboards of other scripts have no Latin letters, and some have digits only with Shift: there the key's place counts.
  const place = /^(?:Key([A-Z])|Digit(\d))$/.exec(event.code)
  if (place?.[2] || (place && !/^[\x20-\x7E]$/.test(event.key))) names.push(place[1] ?? place[2]!)
  const chords = names.map((name, index) => {
    const isSymbol = index === 0 && isCharacter && !isLetter && event.key !== ' '
    return [isCommand(event) && 'Control', event.altKey && 'Alt', event.shiftKey && !isSymbol && 'Shift', name].filter(Boolean).join('+')
  })
  return [...new Set(chords)]
}

/**
 * Reports each press of an active shortcut, and "Alt" and "F10" for the menu bar. The answered function replaces the active
 * shortcuts.
 */
export function watchKeys(page: Window, report: (chord: string) => void): (shortcuts: readonly string[]) => void {
  let active: ReadonlySet<string> = new Set()
  let isAltAlone = false

  page.addEventListener(
    'keydown',
    event => {
      if (!event.isTrusted) return
      isAltAlone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey && !event.metaKey && (isAltAlone || !event.repeat)
      const chord = chordsOf(event).find(name => active.has(name))
      if (!chord) {
        // Added anew each time, so that it comes after all of the page's own listeners.
        page.removeEventListener('keydown', keepFromBrowser)
        return page.addEventListener('keydown', keepFromBrowser)
      }
      event.preventDefault()
      event.stopImmediatePropagation()
      // A held key must not open ten documents.
      if (!event.repeat || REPEATABLE.test(chord)) report(chord)
    },
    true,
  )
  page.addEventListener(
    'keyup',
    event => {
      if (event.key === 'Alt' && isAltAlone && event.isTrusted && active.has('Alt')) {
        event.preventDefault()
        report('Alt')
      }
      isAltAlone = false
    },
    true,
  )
  for (const name of ['pointerdown', 'wheel', 'blur'] as const)
    page.addEventListener(name, () => (isAltAlone = false), { capture: true, passive: true })

  return shortcuts => (active = new Set(shortcuts))
}

const IS_MAC = /^mac/i.test(navigator.platform)

const REPEATABLE = /^Control\+[-=]$/

const MODIFIER = /^(?:Control|Shift|Alt|Meta|AltGraph|CapsLock|Dead)$/

/** Editing, moving and selecting: the browser does it, and rightly. */
const EDITING =
  /^Control\+(?:Alt\+)?(?:[ACVXYZ]|Shift\+[VZ]|(?:Shift\+)?(?:Arrow\w+|Home|End|Backspace|Enter|PageUp|PageDown)|Delete|Insert)$/

function keepFromBrowser(event: KeyboardEvent): void {
  const chords = chordsOf(event)
  if (chords.some(isBrowserCommand)) event.preventDefault()
}

function isBrowserCommand(chord: string): boolean {
  if (chord.startsWith('Control+')) return !EDITING.test(chord)
  return /^(?:Shift\+)?F\d+$/.test(chord) ? chord !== 'Shift+F10' : !IS_MAC && /^Alt\+(?:\p{L}|Home|Arrow(?:Left|Right))$/u.test(chord)
}

function isCommand(event: KeyboardEvent): boolean {
  return IS_MAC ? event.metaKey : event.ctrlKey
}

/** Plus shares its key with the equals sign on many keyboards, and both mean "larger". */
function characterName(key: string): string {
  if (key === ' ') return 'Space'
  return key === '+' ? '=' : key.toUpperCase()
}
