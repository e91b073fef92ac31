// What keys do while somebody writes. The keys of commands stand with those (desk/commands.tsx).

import { baseKeymap, chainCommands, createParagraphNear } from 'prosemirror-commands'
import type { Command } from 'prosemirror-state'
import { enterSelectedBox } from '../objects/text-box'
import { selectPart } from '../select-part'
import { eraseCells } from '../tables'
import { eraseBackward, eraseForward, goToEnd, insertInline, newParagraph, tabBackward, tabForward, writeBesideBlock } from './keys'

export const KEY_BINDINGS: Record<string, Command> = {
  ...baseKeymap,
  // Beside a selected picture or table there may be no place to write yet.
  Enter: chainCommands(enterSelectedBox, writeBesideBlock(''), createParagraphNear, newParagraph),
  'Shift-Enter': insertInline('break', { kind: 'line' }),
  Backspace: chainCommands(eraseCells, eraseBackward),
  'Mod-Backspace': chainCommands(eraseCells, eraseBackward),
  Delete: chainCommands(eraseCells, eraseForward),
  'Mod-Delete': chainCommands(eraseCells, eraseForward),
  'Mod-a': selectPart,
  Tab: tabForward,
  'Shift-Tab': tabBackward,
  'Mod-Home': goToEnd('start', false),
  'Mod-End': goToEnd('end', false),
  'Shift-Mod-Home': goToEnd('start', true),
  'Shift-Mod-End': goToEnd('end', true),
}
