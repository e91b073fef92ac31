// Shortcuts as menus write them ("Control+Shift+S"), as pages report them, and as people read them.

const PARTS = /^((?:(?:Control|Alt|Shift)\+)*)(.+)$/
const NAMES: Record<string, string> = { ArrowLeft: '←', ArrowUp: '↑', ArrowRight: '→', ArrowDown: '↓', Delete: 'Del', Escape: 'Esc' }

/** The name by which a page reports the press (see keys.ts). */
export function chordOf(shortcut: string): string {
  const { modifiers, key } = partsOf(shortcut)
  // Which symbols need Shift differs between keyboards.
  const isSymbol = /^[^\p{L}\d]$/u.test(key)
  const wanted = ['Control', 'Alt', ...(isSymbol ? [] : ['Shift'])].filter(name => modifiers.includes(name))
  return [...wanted, key === '+' ? '=' : key].join('+')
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

function partsOf(shortcut: string): { modifiers: string; key: string } {
  const [, modifiers = '', key = ''] = PARTS.exec(shortcut)!
  return { modifiers, key: /^.$/u.test(key) ? key.toUpperCase() : key }
}
