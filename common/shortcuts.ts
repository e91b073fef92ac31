// Shortcuts stand in texts with the glyphs of macOS; other systems get them written out.

import { PLATFORM } from './platform'

const MAC_KEY_NAMES: Record<string, string> = { '⌫': 'Backspace', '⌦': 'Delete', '⏎': 'Enter', '↩': 'Enter', '␣': 'Space' }
const GLYPH = /[⌘⌃⌥⇧⌫⌦⏎↩␣]/
const CHORD = /([⌘⌃⌥⇧]+)(F\d{1,2}|[\p{L}\d]|[±=`'\\,./;[\]\-←↑→↓⌫⌦⏎↩␣]|\+)?/gu
const LONE_KEY = /[⌫⌦⏎↩␣]/g

/** On macOS the text stays as it is. */
export function macShortcutsToWin(text: string, platform = PLATFORM): string {
  if (platform === 'mac' || !GLYPH.test(text)) return text
  return text
    .replace(/⌘\/(?=\p{L}{2})/gu, '')
    .replace(CHORD, (_, modifiers: string, key?: string) => chordToWin(modifiers, key ?? ''))
    .replace(LONE_KEY, key => MAC_KEY_NAMES[key]!)
}

/** `chordToWin('⇧⌘', 'Z')` is "Ctrl+Shift+Z". */
function chordToWin(modifiers: string, key: string): string {
  const words = [/[⌘⌃]/.test(modifiers) && 'Ctrl', modifiers.includes('⌥') && 'Alt', modifiers.includes('⇧') && 'Shift'].filter(Boolean)
  if (key === '+') return `${words.join('+')}+`
  return [...words, ...(key ? [MAC_KEY_NAMES[key] ?? key] : [])].join('+')
}
