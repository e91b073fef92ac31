// What belongs to a worksheet beside its cells: merged areas, links, rules, protection and print settings.

import { collectTopNodes, textOf } from '../../../main/office-graphics/xml'
import { overlaps } from '../../../main/xlsx/package'
import {
  MAX_RANGE_CELLS,
  type CellArea,
  type DataValidationRecord,
  type PageSetupRecord,
  type WorkbookRangeResult,
} from '../../../main/xlsx/contract'
import { allText, child, children, descendants, flagAttribute, indexOf, numberAttribute, type Element, type Relationship } from '../package'
import type { Palette } from '../styles'
import { readArea, readAreas } from './areas'
import { readConditionalRules } from './conditional-formats'
import { readFilterColumns } from './filter-columns'

/**
 * The same for every range that is asked for, so it is read once and handed on as it is.
 */
type OfWholeSheet = Pick<
  WorkbookRangeResult,
  'autoFilter' | 'filterColumns' | 'sheetProtection' | 'rowBreaks' | 'colBreaks' | 'pageSetup' | 'protectedRanges'
>
/**
 * Depends on the range: `featuresIn` picks it anew each time from the lists in `SheetFeatures`.
 */
type OfRange = Pick<WorkbookRangeResult, 'merges' | 'hyperlinks' | 'conditionalRules' | 'dataValidations'>

export interface SheetFeatures {
  wholeSheet: OfWholeSheet
  merges: readonly CellArea[]
  links: readonly { area: CellArea; target: string }[]
  rules: WorkbookRangeResult['conditionalRules']
  validations: readonly DataValidationRecord[]
}

/**
 * Limits the breaks of each direction and the protected ranges; what comes after is dropped.
 */
const MAX_LISTED = 1024
/** The codes beyond belong to single printers. */
const LAST_PAPER_SIZE = 256

/**
 * Reads everything once from the sheet's frame, for `featuresIn` to choose from later. An entry
 * whose reference cannot be read is left out and does not fail the sheet.
 */
export function readFeatures(
  frame: Element | undefined,
  relationships: readonly Relationship[],
  palette: Palette,
  date1904: boolean,
): SheetFeatures {
  const filterColumns = readFilterColumns(child(frame, 'autoFilter'), date1904)
  // The element alone does not mean that the sheet is protected: its `sheet` flag decides, and
  // that is off when missing. Null stands for no element at all.
  const protection = child(frame, 'sheetProtection')
  return {
    wholeSheet: {
      autoFilter: readArea(child(frame, 'autoFilter')?.attributes['ref']) ?? null,
      ...(filterColumns.length > 0 && { filterColumns }),
      sheetProtection: protection ? { protected: flagAttribute(protection, 'sheet'), hasPassword: hasPassword(protection) } : null,
      rowBreaks: readBreaks(child(frame, 'rowBreaks')),
      colBreaks: readBreaks(child(frame, 'colBreaks')),
      pageSetup: readPageSetup(frame),
      protectedRanges: readProtectedRanges(frame),
    },
    merges: children(child(frame, 'mergeCells'), 'mergeCell').flatMap(({ attributes }) => readArea(attributes['ref']) ?? []),
    links: children(child(frame, 'hyperlinks'), 'hyperlink').flatMap(link => readLink(link, relationships) ?? []),
    rules: readConditionalRules(frame, palette),
    validations: readValidations(frame),
  }
}

/** What touches the range; links cell by cell. */
export function featuresIn({ merges, links, rules, validations }: SheetFeatures, range: CellArea): OfRange {
  // One overlapping area is enough, and the rule then keeps all its ranges, also those outside.
  const touches = ({ ranges }: { ranges: CellArea[] }): boolean => ranges.some(area => overlaps(area, range))
  // Merged areas that reach beyond the range are given whole, not cut at its edge. Each list has
  // its own limit.
  return {
    merges: merges.filter(area => overlaps(area, range)).slice(0, MAX_RANGE_CELLS),
    hyperlinks: linkedCells(links, range),
    conditionalRules: rules.filter(touches).slice(0, MAX_RANGE_CELLS),
    dataValidations: validations.filter(touches).slice(0, MAX_RANGE_CELLS),
  }
}

/** Passwords are kept as old hashes, or with the name of their method. */
export function hasPassword({ attributes }: Element): boolean {
  // Covers the attribute names of a sheet's or range's protection as well as those of the whole
  // workbook's.
  return Boolean(attributes['password'] ?? attributes['hashValue'] ?? attributes['workbookPassword'] ?? attributes['workbookHashValue'])
}

function linkedCells(links: SheetFeatures['links'], range: CellArea): WorkbookRangeResult['hyperlinks'] {
  const cells: WorkbookRangeResult['hyperlinks'] = []
  for (const { area, target } of links) {
    // Both loops run over the intersection only, so a link on a whole column costs no more than
    // the rows asked for: for rows 10 to 19 it gives ten cells. Without an intersection they do
    // not run at all.
    for (let row = Math.max(area.startRow, range.startRow); row <= Math.min(area.endRow, range.endRow); row++) {
      for (let column = Math.max(area.startColumn, range.startColumn); column <= Math.min(area.endColumn, range.endColumn); column++) {
        // Tested before adding, so the list ends at exactly the limit, and the return leaves all
        // three loops.
        if (cells.length === MAX_RANGE_CELLS) return cells
        cells.push({ row, column, target })
      }
    }
  }
  return cells
}

/** A place in the workbook begins with "#". */
function readLink({ attributes }: Element, relationships: readonly Relationship[]): SheetFeatures['links'][number] | undefined {
  const area = readArea(attributes['ref'])
  // The relationship's id is a prefixed attribute, hence the colon. A link within the workbook has
  // none, and its address stays empty.
  const address = relationships.find(({ id }) => id === attributes[':id'])?.target ?? ''
  // Some locations already begin with "#": "Sheet2!A1" and "#Sheet2!A1" both become "#Sheet2!A1".
  const place = attributes['location'] === undefined ? '' : `#${attributes['location'].replace(/^#/, '')}`
  // Address and place may come together: "report.xlsx" and "#Sheet2!A1" give
  // "report.xlsx#Sheet2!A1". A link with neither is dropped.
  return area && address + place !== '' ? { area, target: address + place } : undefined
}

/** Lists that take their entries from another sheet stand in the extension list, with references and formulas in elements of their own. */
function readValidations(frame: Element | undefined): DataValidationRecord[] {
  // Kept apart because membership in this list, by identity of the element, later decides which
  // rules are marked `isExtended`.
  const own = children(child(frame, 'dataValidations'), 'dataValidation')
  return [...own, ...descendants(child(frame, 'extLst'), 'dataValidation')].map(rule => {
    const { type = 'none', sqref, operator, errorStyle, errorTitle, error, promptTitle, prompt } = rule.attributes
    const texts = { operator, errorStyle, errorTitle, error, promptTitle, prompt }
    // Texts that are missing leave no key behind. Despite its name, `showDropDown` hides the arrow
    // of a list when it is set, so it maps to `suppressDropdown` without being inverted.
    return {
      ranges: readAreas(sqref ?? allText(child(rule, 'sqref'))),
      ruleType: type,
      ...Object.fromEntries(Object.entries(texts).filter(([, text]) => text !== undefined)),
      formulas: ['formula1', 'formula2'].flatMap(name => formulaOf(rule, name) ?? []),
      allowBlank: flagAttribute(rule, 'allowBlank'),
      suppressDropdown: flagAttribute(rule, 'showDropDown'),
      showInputMessage: flagAttribute(rule, 'showInputMessage'),
      showErrorMessage: flagAttribute(rule, 'showErrorMessage'),
      ...(!own.includes(rule) && { isExtended: true as const }),
    }
  })
}

/** Newer programs put a list whose values hold commas before the formula, which they write for the older ones. */
function formulaOf(rule: Element, name: string): string | undefined {
  const formula = child(rule, name)
  if (formula) return allText(formula)
  // Elements hold only the first choice among alternatives, so a formula in the fallback is not
  // among the rule's children. It has to be looked up in the source node.
  const [forOlder] = collectTopNodes([rule.source], name)
  return forOlder && textOf(forOlder)
}

/** Those that the user made. */
function readBreaks(breaks: Element | undefined): number[] {
  // A break without `man` counts as made by the user; only an explicit off removes it. Those whose
  // `id` is no whole number from 0 are skipped.
  return children(breaks, 'brk')
    .filter(one => flagAttribute(one, 'man', true))
    .flatMap(({ attributes }) => indexOf(attributes['id']) ?? [])
    .slice(0, MAX_LISTED)
}

function readProtectedRanges(frame: Element | undefined): OfWholeSheet['protectedRanges'] {
  return children(child(frame, 'protectedRanges'), 'protectedRange')
    .flatMap(range => {
      const { name, sqref } = range.attributes
      // Needs both name and reference. The reference is passed on as text, without being checked
      // or split into areas.
      return name && sqref ? [{ name, sqref, hasPassword: hasPassword(range) }] : []
    })
    .slice(0, MAX_LISTED)
}

/** Settings out of their bounds are left out: one printer's own paper must not make the sheet unreadable. */
function readPageSetup(frame: Element | undefined): PageSetupRecord | null {
  const [setup, margins, options, texts] = ['pageSetup', 'pageMargins', 'printOptions', 'headerFooter'].map(name => child(frame, name))
  const properties = child(frame, 'sheetPr', 'pageSetUpPr')
  // Null means that the sheet says nothing about printing; an element without usable settings
  // gives an empty record instead.
  if (!setup && !margins && !options && !texts && !properties) return null
  const { orientation, paperSize, scale, fitToWidth, fitToHeight } = setup?.attributes ?? {}
  const sides = ['left', 'right', 'top', 'bottom', 'header', 'footer'].map(side => [side, numberAttribute(margins, side)] as const)
  // Undefined marks a setting to leave out. A scale must lie from 10 to 400: 5 fails the
  // comparison, and 401 is already undefined and counts as 0. Paper size 0 is dropped too, but 0
  // stays for `fitToWidth` and `fitToHeight`. Margins come all six or not at all, since a missing
  // one counts as -1 and fails the test.
  const settings = {
    orientation: orientation === 'portrait' || orientation === 'landscape' ? orientation : undefined,
    paperSize: indexOf(paperSize, LAST_PAPER_SIZE) || undefined,
    scale: (indexOf(scale, 400) ?? 0) >= 10 ? indexOf(scale) : undefined,
    fitToWidth: indexOf(fitToWidth, 32_767),
    fitToHeight: indexOf(fitToHeight, 32_767),
    fitToPage: properties && flagAttribute(properties, 'fitToPage'),
    margins: sides.every(([, inches = -1]) => inches >= 0 && inches <= 10)
      ? (Object.fromEntries(sides) as PageSetupRecord['margins'])
      : undefined,
    printGridlines: options && flagAttribute(options, 'gridLines'),
    printHeadings: options && flagAttribute(options, 'headings'),
    oddHeader: headerText(child(texts, 'oddHeader')),
    oddFooter: headerText(child(texts, 'oddFooter')),
  }
  // Filters by undefined and not by truth, so that false and 0 are kept.
  return Object.fromEntries(Object.entries(settings).filter(([, setting]) => setting !== undefined))
}

function headerText(element: Element | undefined): string | undefined {
  // Cut to 500 characters; an empty text counts as none.
  return allText(element).slice(0, 500) || undefined
}
