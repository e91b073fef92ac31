// The commands for whole pages, which their panel, its menus and keys draw from.

import {
  Crop,
  FileInput,
  FileOutput,
  FilePlus2,
  FileSymlink,
  Grid2x2,
  Images,
  LayoutGrid,
  Merge,
  RotateCcw,
  RotateCw,
  Scaling,
  Scissors,
  Trash2,
} from 'lucide-react'
import type { CommandRow } from '../../editor'
import type { PdfKey } from '../strings'
import type { DialogName, PdfDesk, ViewState } from '../desk/desk'
import { arrangedPages, deletePicked, insertAfterPicked, makeFiles, makePdf, placesOfPicked, turnPicked } from '../desk/page-operations'

/**
 * Builds the commands for whole pages as rows that the main table spreads into its own. One helper
 * closes a row for protected files, and another builds on it for rows that merely open a dialog.
 * The remaining rows hand the picked pages to the page operations, looking them up when they run
 * and not when the table is built.
 */
type Row = CommandRow<PdfKey, ViewState>

export function pageCommands(desk: PdfDesk) {
  const { api, pdf, view } = desk
  // The row comes last, so an `isUsable` of its own takes the place of this check and must include
  // the protection itself.
  const changes = (row: Row): Row => ({ isUsable: () => !pdf.isProtected, whyNot: () => 'protectedFile', ...row })
  const asks = (text: PdfKey, dialog: DialogName, icon: Row['icon']): Row =>
    changes({ text, icon, asksMore: true, run: () => view.change({ dialog }) })
  // Turns count quarters to the right, so a turn to the left is 3. `satisfies` checks each row but
  // keeps the exact names of the commands for the type of the whole table.
  return {
    'turn-left': changes({ text: 'turnLeft', icon: <RotateCcw />, shortcut: 'Shift+R', run: () => turnPicked(desk, 3) }),
    'turn-right': changes({ text: 'turnRight', icon: <RotateCw />, shortcut: 'R', run: () => turnPicked(desk, 1) }),
    'delete-pages': changes({
      text: 'deletePages',
      icon: <Trash2 />,
      shortcut: 'Delete',
      // At least one page has to remain: of five, four can be deleted but not all five.
      isUsable: () => !pdf.isProtected && placesOfPicked(desk).length < arrangedPages(desk).length,
      whyNot: () => (pdf.isProtected ? 'protectedFile' : undefined),
      run: () => deletePicked(desk),
    }),
    'insert-blank': changes({ text: 'insertBlank', icon: <FilePlus2 />, run: () => insertAfterPicked(desk, 'insert-blank') }),
    'insert-file': changes({ text: 'insertFile', icon: <FileInput />, asksMore: true, run: () => insertAfterPicked(desk, 'insert-file') }),
    'replace-pages': asks('replacePages', 'replace', <FileSymlink />),
    extract: changes({ text: 'extract', icon: <FileOutput />, run: () => makePdf(desk, { do: 'extract', pages: placesOfPicked(desk) }) }),
    'export-pictures': changes({
      text: 'exportPictures',
      icon: <Images />,
      asksMore: true,
      // Request and places are put together inside the callback, when `makeFiles` calls it.
      run: () => makeFiles(desk, 'exportPictures', () => api.exportPictures(desk.request(), placesOfPicked(desk))),
    }),
    crop: asks('crop', 'crop', <Crop />),
    'page-size': asks('pageSize', 'page-size', <Scaling />),
    merge: changes({ text: 'combine', icon: <Merge />, asksMore: true, run: () => makePdf(desk, { do: 'merge' }) }),
    split: asks('split', 'split', <Scissors />),
    sheets: asks('sheets', 'sheets', <LayoutGrid />),
    tiles: asks('tiles', 'tiles', <Grid2x2 />),
  } satisfies Record<string, Row>
}
