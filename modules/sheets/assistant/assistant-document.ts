// What the assistant knows of the workbook, and what it may do there. All changes of an answer are undone as one.

import type { AssistantDocument } from '../../assistant'
import type { SheetCells } from '../formula/cell-ranges'
import { cellCount } from '../model/selection'
import { followerOf } from '../model/steps'
import type { Desk } from '../desk/desk'
import { KnownPlaces } from './known-places'
import { reference } from './find-cells'
import { MOST_TOLD, readCells, toldSheet } from './told-sheet'
import type { AsPart } from './tool-context'
import { assistantTools, insertPicture } from './tools'

export function assistantDocument(desk: Desk): AssistantDocument {
  const { editor, session } = desk
  /** The answer whose steps are joined at its end. Those are single until then: one may have to be taken back. */
  let answer = {}
  /** With the steps of the workbook by then: rows that come later move them on. */
  let changed: (SheetCells & { steps: number })[] = []
  const places = new KnownPlaces(() => editor.book.workbook.steps, editor.snapshot.sheetId)
  const asPart: AsPart = async (work, cells) => {
    const result = await editor.editAsPart(answer, work)
    if (cells) {
      changed.push({ ...cells, steps: editor.book.workbook.steps.length })
      places.noteChanged(cells.sheetId)
    }
    return result
  }
  return {
    get name() {
      return session.title
    },
    readText() {
      places.tell()
      places.tellShown(editor.snapshot.sheetId)
      return toldSheet(editor)
    },
    async tellPlace() {
      const { book, snapshot } = editor
      const selected = snapshot.selection.ranges.map(area => ({ sheetId: snapshot.sheetId, area }))
      const names = selected.map(cells => reference(book, cells)).join(', ')
      const isFew = selected.reduce((sum, { area }) => sum + cellCount(area), 0) <= MOST_TOLD
      const contents = isFew ? await Promise.all(selected.map(cells => readCells(desk, cells))) : []
      return `The cells ${names} are selected.${contents.length > 0 ? ` They hold ${contents.join(' and ')}` : ''}`
    },
    async insertPicture(picture) {
      await editor.editAsPart(answer, () => insertPicture(desk, picture))
    },
    tools: assistantTools({ desk, places, asPart }).map(tool => ({
      ...tool,
      async run(input, running) {
        places.begin(running)
        try {
          return await tool.run(input, running)
        } finally {
          places.tell()
        }
      },
    })),
    endAnswer() {
      editor.join(answer)
      answer = {}
      const { book } = editor
      const places = changed.flatMap(({ sheetId, area, steps }) => {
        const now = followerOf(book.workbook.steps.slice(steps), sheetId).area(area)
        return now && book.workbook.sheets.some(({ id }) => id === sheetId) ? reference(book, { sheetId, area: now }) : []
      })
      const cells = [...new Set(places)].join(', ')
      changed = []
      return cells ? [desk.t('changedCells', { cells })] : []
    },
  }
}
