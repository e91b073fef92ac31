// How a worksheet is shown and printed. A save names only what changed; everything else of the sheet stays.

import { editChild, element, setAttrs, type AttributeChanges } from '../../../office-graphics/markup'
import { LAST_COLUMN, LAST_ROW, PAGE_MARGINS, USUAL_PAPER, type WorkbookPageSetupState } from '../../contract'
import { editWorksheetChild } from '../../package'
import { changeHeaderFooter } from './header-footer'
import { changeSheetView } from './sheet-view'

/**
 * The format fixes the order of these children, so a new pageSetUpPr has to go behind a tab colour
 * that is already there.
 */
const SHEET_PROPERTIES_ORDER = ['tabColor', 'outlinePr', 'pageSetUpPr']

/**
 * Each step takes the text that the one before returned. For attributes, undefined means unchanged
 * and null means removed, so a setting that was not named must stay undefined all the way down.
 */
export function applyPageSetupState(worksheetXml: string, state: Omit<WorkbookPageSetupState, 'sheetId'>): string {
  const { margins, orientation, paperSize, printGridlines, printHeadings, fitToPage, rowBreaks, colBreaks } = state
  let xml = changeSheetView(worksheetXml, state)
  xml = changeElement(xml, 'printOptions', { gridLines: switched(printGridlines), headings: switched(printHeadings) })
  if (margins) xml = changeElement(xml, 'pageMargins', PAGE_MARGINS[margins])
  const pageSetup = {
    orientation,
    paperSize,
    scale: unlessDefault(state.scale, 100),
    fitToWidth: unlessDefault(state.fitToWidth, 1),
    fitToHeight: unlessDefault(state.fitToHeight, 1),
  }
  // A new element gets a paper size even when only another setting changed. An existing one is
  // given a size only if the state names it.
  xml = changeElement(xml, 'pageSetup', pageSetup, { paperSize: paperSize ?? USUAL_PAPER })
  if (fitToPage !== undefined) xml = setFitToPage(xml, fitToPage)
  xml = changeHeaderFooter(xml, state)
  if (rowBreaks) xml = setPageBreaks(xml, 'rowBreaks', rowBreaks, LAST_COLUMN)
  return colBreaks ? setPageBreaks(xml, 'colBreaks', colBreaks, LAST_ROW) : xml
}

/** An element that would say nothing is not made. `ofNew`: what a new one says in any case. */
function changeElement(worksheetXml: string, name: string, changes: AttributeChanges, ofNew: AttributeChanges = {}): string {
  const values = Object.values(changes)
  if (values.every(value => value === undefined)) return worksheetXml
  return editWorksheetChild(worksheetXml, name, old => {
    if (old) return setAttrs(old, changes)
    // Nulls alone have nothing to remove where the element is missing. A scale of 100 on a bare
    // sheet therefore adds no page setup.
    return values.some(value => value != null) ? setAttrs(`<${name}/>`, { ...changes, ...ofNew }) : undefined
  })
}

function setFitToPage(worksheetXml: string, fits: boolean): string {
  return editWorksheetChild(worksheetXml, 'sheetPr', properties => {
    // Not fitting is the default, so a sheet without properties needs none to say it.
    if (!properties && !fits) return undefined
    // An existing element loses just the one attribute when fitting is switched off; its others
    // remain.
    return editChild(properties ?? '<sheetPr/>', SHEET_PROPERTIES_ORDER, 'pageSetUpPr', old =>
      old || fits ? setAttrs(old ?? '<pageSetUpPr/>', { fitToPage: fits ? 1 : null }) : undefined,
    )
  })
}

/** Each break is told by the first row, or column, of the new page. `last` is where the line across the sheet ends. */
function setPageBreaks(worksheetXml: string, name: 'rowBreaks' | 'colBreaks', breaks: readonly number[], last: number): string {
  // Duplicates go, and so does zero, since a break ahead of the first row would part nothing: 10,
  // 3, 10, 0 give 3 and 10.
  const places = [...new Set(breaks)].filter(place => place > 0).toSorted((a, b) => a - b)
  const elements = places.map(id => element('brk', { id, max: last, man: 1 }))
  // The old element is ignored, because the state holds the full list of breaks. An empty list
  // removes the element.
  return editWorksheetChild(worksheetXml, name, () =>
    places.length > 0 ? element(name, { count: places.length, manualBreakCount: places.length }, elements.join('')) : undefined,
  )
}

function switched(isOn: boolean | undefined): 1 | null | undefined {
  return isOn === undefined ? undefined : isOn ? 1 : null
}

/**
 * Zero passes through as a value of its own, and undefined stays undefined, so an unnamed setting
 * is not mistaken for a reset.
 */
function unlessDefault(value: number | undefined, normal: number): number | null | undefined {
  return value === normal ? null : value
}
