// Which keys do what. Those that the program's menus name come from there (see view/actions.ts).

import { baseKeymap, chainCommands, createParagraphNear, joinForward, selectNodeForward } from 'prosemirror-commands'
import { redo, undo } from 'prosemirror-history'
import type { Command } from 'prosemirror-state'
import type { DocumentLook } from '../look/paragraph-look'
import { eraseBackward, goToEnd, insertInline, insertPageBreak, newParagraph, tabBackward, tabForward } from './keys'
import type { Lists } from './lists'
import { setAlignment, setStyle } from './paragraph-format'
import { toggleText } from './text-format'

export function keyBindings(look: DocumentLook, lists: Lists, headingStyles: ReadonlyMap<number, string>): Record<string, Command> {
  const headings = [...headingStyles].map(([level, styleId]) => [`Mod-Alt-${level}`, setStyle(styleId, lists.ofStyle(styleId))] as const)
  return {
    ...baseKeymap,
    ...Object.fromEntries(headings),
    'Mod-Alt-0': setStyle(null),
    'Shift-Mod-7': lists.toggle('ordered'),
    'Shift-Mod-8': lists.toggle('bullet'),
    'Mod-z': undo,
    'Mod-y': redo,
    'Shift-Mod-z': redo,
    'Mod-b': toggleText('bold', look),
    'Mod-i': toggleText('italic', look),
    'Mod-u': toggleText('underline', look),
    'Mod-l': setAlignment('left', look),
    'Mod-e': setAlignment('center', look),
    'Mod-r': setAlignment('right', look),
    'Mod-j': setAlignment('justify', look),
    // Beside a selected picture or table there may be no place to write yet.
    Enter: chainCommands(createParagraphNear, newParagraph),
    'Shift-Enter': insertInline('break', { kind: 'line' }),
    'Mod-Enter': insertPageBreak,
    Backspace: eraseBackward,
    'Mod-Backspace': eraseBackward,
    Delete: chainCommands(baseKeymap.Delete!, joinForward, selectNodeForward),
    Tab: tabForward,
    'Shift-Tab': tabBackward,
    'Mod-Home': goToEnd('start', false),
    'Mod-End': goToEnd('end', false),
    'Shift-Mod-Home': goToEnd('start', true),
    'Shift-Mod-End': goToEnd('end', true),
  }
}
