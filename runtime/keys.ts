// The keys of a page that belong to the program's menus: they are taken before the page sees them. What is left over never
// reaches the browser, which would open tabs, print or go back.

import { LEADS_AWAY, OWN_SHORTCUT } from './page-keys'
import { chordsOf, isTextEditing } from './shortcuts'

/** By the names that pages report; true for what opens another page, a dialog or a menu. */
export type Shortcuts = Readonly<Record<string, boolean>>

/**
 * Reports each press of an active shortcut, and "Alt" and "F10" for the menu bar. The answered function replaces the active
 * shortcuts.
 */
export function watchKeys(page: Window, report: (chord: string, leadsAway: boolean) => void): (shortcuts: Shortcuts) => void {
  let active: Shortcuts = {}
  let isAltAlone = false
  const give = (chord: string): void => {
    const leadsAway = active[chord] === true
    if (leadsAway) page.dispatchEvent(new Event(LEADS_AWAY))
    report(chord, leadsAway)
  }

  page.addEventListener(
    'keydown',
    event => {
      if (!event.isTrusted) return
      isAltAlone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey && !event.metaKey && (isAltAlone || !event.repeat)
      const chord = chordsOf(event, IS_MAC).find(name => name in active)
      if (!chord) {
        // Added anew each time, so that it comes after all of the page's own listeners.
        page.removeEventListener('keydown', keepFromBrowser)
        return page.addEventListener('keydown', keepFromBrowser)
      }
      event.preventDefault()
      event.stopImmediatePropagation()
      // On its way round through the menus the next key would overtake it.
      if (!page.dispatchEvent(new CustomEvent(OWN_SHORTCUT, { cancelable: true, detail: event }))) return
      // A held key must not open ten documents.
      if (event.repeat && !REPEATABLE.test(chord)) return
      give(chord)
    },
    true,
  )
  page.addEventListener(
    'keyup',
    event => {
      if (event.key === 'Alt' && isAltAlone && event.isTrusted && 'Alt' in active) {
        event.preventDefault()
        give('Alt')
      }
      isAltAlone = false
    },
    true,
  )
  for (const name of ['pointerdown', 'wheel', 'blur'] as const)
    page.addEventListener(name, () => (isAltAlone = false), { capture: true, passive: true })

  return shortcuts => (active = shortcuts)
}

const IS_MAC = /^mac/i.test(navigator.platform)

const REPEATABLE = /^Control\+(?:[-=]|(?:Shift\+)?Tab)$/

function keepFromBrowser(event: KeyboardEvent): void {
  const chords = chordsOf(event, IS_MAC)
  if (chords.some(isBrowserCommand)) event.preventDefault()
}

function isBrowserCommand(chord: string): boolean {
  if (chord.startsWith('Control+')) return !isTextEditing(chord)
  return /^(?:Shift\+)?F\d+$/.test(chord) ? chord !== 'Shift+F10' : !IS_MAC && /^Alt\+(?:\p{L}|Home|Arrow(?:Left|Right))$/u.test(chord)
}
