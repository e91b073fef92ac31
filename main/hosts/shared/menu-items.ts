// Pieces of an editor's menu bar.

import type { Channel, MenuItem, Page } from '../../../runtime/types'

export const SEPARATOR: MenuItem = {}

/** Makes items of commands that the page carries out. Where `known` is given, others are left out. */
export function pageCommands<Command extends string>(page: Page, event: Channel<Command>, known?: readonly Command[]) {
  return (name: Command, label: string, extras: MenuItem = {}): MenuItem[] =>
    known === undefined || known.includes(name) ? [{ label, page, run: () => page.push<Command>(event, name), ...extras }] : []
}

/** Without the separators that have nothing on one of their sides, and the submenus that are empty. */
export function tidyMenu(label: string, items: readonly MenuItem[]): MenuItem {
  const shown = items.filter(item => !item.items || item.items.length > 0)
  const isSeparator = (item: MenuItem | undefined): boolean => item !== undefined && !item.label
  const tidy: MenuItem[] = []
  for (const item of shown) if (!isSeparator(item) || (tidy.length > 0 && !isSeparator(tidy.at(-1)))) tidy.push(item)
  if (isSeparator(tidy.at(-1))) tidy.pop()
  return { label, items: tidy }
}
