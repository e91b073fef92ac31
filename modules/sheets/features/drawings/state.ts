/*
 * Keeps the drawings of a sheet as a feature of the workbook model: they are taken from the file,
 * follow their cells when these move, and are compared with their former state on saving. A save
 * writes only differences, as edits of what the file has and as additions.
 */
import type { DrawingAnchor, VisualObject, WorkbookChartEdit, WorkbookVisualAdd } from '../../../../main/xlsx/contract'
import type { Feature } from '../../model/feature'
import type { Follower } from '../../model/steps'

/** A chart, a picture or a shape. */
export interface Drawing extends VisualObject {
  /** What a save writes of a new object. */
  added?: Omit<WorkbookVisualAdd, 'sheetId' | 'anchor'>
  /** What was changed of the file's chart. */
  chartEdit?: Omit<WorkbookChartEdit, 'chartPath'>
}

export const DRAWINGS: Feature<readonly Drawing[]> = {
  inFile: ({ visuals }) => visuals,
  // Makes new objects and leaves the old ones as they were. References are only set where there
  // were some, so a series without them gains no empty ones.
  follow: (drawings, follower) =>
    drawings.map(drawing => ({
      ...drawing,
      anchor: followAnchor(drawing.anchor, follower),
      ...(drawing.chart && {
        chart: {
          ...drawing.chart,
          series: drawing.chart.series.map(series => ({
            ...series,
            ...(series.valuesRef && { valuesRef: follower.formula(series.valuesRef) }),
            ...(series.categoriesRef && { categoriesRef: follower.formula(series.categoriesRef) }),
          })),
        },
      }),
    })),
  save(drawings, was, sheetId, { visualEdits, visualAdditions, chartEdits }) {
    const now = new Map(drawings.map(drawing => [drawing.id, drawing]))
    for (const old of was) {
      const { drawingPath, drawingIndex } = old
      const drawing = now.get(old.id)
      // Comes before the check below, since a chart is found by its own path and needs no place in
      // a drawing.
      if (drawing?.chartEdit && old.chartPath) chartEdits.push({ chartPath: old.chartPath, ...drawing.chartEdit })
      // Removing and moving both name the object by path and index, so one without them is passed
      // over.
      if (drawingPath === undefined || drawingIndex === undefined) continue
      if (!drawing) visualEdits.push({ drawingPath, drawingIndex, remove: true })
      else if (!isSameAnchor(drawing.anchor, old.anchor)) visualEdits.push({ drawingPath, drawingIndex, anchor: drawing.anchor })
    }
    // Goes through what is there now, so a new object that was deleted again is not added.
    for (const { added, anchor } of drawings) if (added) visualAdditions.push({ sheetId, anchor, ...added })
  },
}

/** An object whose cells are gone stays where they were. */
function followAnchor(anchor: DrawingAnchor, follower: Follower): DrawingAnchor {
  const { fromRow, fromColumn, toRow, toColumn } = anchor
  const area = follower.area({ startRow: fromRow, startColumn: fromColumn, endRow: toRow, endColumn: toColumn })
  // Only rows and columns change; the offsets into the cells stay.
  return area ? { ...anchor, fromRow: area.startRow, fromColumn: area.startColumn, toRow: area.endRow, toColumn: area.endColumn } : anchor
}

/**
 * An anchor made from a box on the screen has `explicitTo` set, which counts as a difference where
 * the file's anchor had none.
 */
function isSameAnchor(one: DrawingAnchor, other: DrawingAnchor): boolean {
  return Object.entries(one).every(([name, value]) => other[name as keyof DrawingAnchor] === value)
}
