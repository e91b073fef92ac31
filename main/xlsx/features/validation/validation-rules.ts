// The data validation of a worksheet, written from the complete list of its rules.

import { element, elementsOf, firstElement, flagAttr, hasTag, readAttr, startTagOf } from '../../../office-graphics/markup'
import { decodeXmlEntities, escapeXmlText } from '../../../office-graphics/xml'
import type { WorkbookDvState } from '../../contract'
import { editWorksheetChild, parseA1Area, toSqref, withFutureFunctionMarkers, RefusedError } from '../../package'
import { textOf } from '../record-text'
import { dateToSerial, timeToFraction } from './typed-dates'

const DV_TYPES = ['whole', 'decimal', 'list', 'date', 'time', 'textLength', 'custom']
/**
 * Rules of these kinds are accepted but written without a `type` attribute.
 */
const WITHOUT_TYPE = ['any', 'none']
/**
 * For these kinds an operator says nothing, so it is checked but not written.
 */
const WITHOUT_OPERATOR = [...WITHOUT_TYPE, 'list', 'custom']
const DV_OPERATORS = ['between', 'notBetween', 'equal', 'notEqual', 'greaterThan', 'greaterThanOrEqual', 'lessThan', 'lessThanOrEqual']
/** In the order of the page's numbers. Files need not say that an error stops. */
const ERROR_STYLES = ['information', 'stop', 'warning']
/** A file with longer texts counts as damaged. */
const MAX_LENGTHS = { errorTitle: 32, error: 255, promptTitle: 32, prompt: 255 }
/**
 * Rule fields that are plain text, read and compared by the same names as the attributes.
 */
const TEXTS = ['operator', ...Object.keys(MAX_LENGTHS)]
const MAX_LIST_LENGTH = 255

type WireRule = WorkbookDvState['rules'][number]
type Rule = WireRule['rule']

class DvEditError extends RefusedError {}

/**
 * Replaces all rules of the sheet. A stored rule that is not in `rules` is gone afterwards, and an
 * empty list leaves no `dataValidations` element.
 */
export function applyDvRules(worksheetXml: string, rules: readonly WireRule[]): string {
  // Refuses before anything is edited. The extended rules stand outside `dataValidations`, the one
  // element rewritten here, so they would not follow the new list.
  if (hasTag(worksheetXml, 'x14:dataValidation')) {
    throw new DvEditError('This sheet has extended (x14) data validation — editing its rules is not supported yet.', {
      code: 'validation-kept',
    })
  }
  return editWorksheetChild(worksheetXml, 'dataValidations', (old = '') => {
    // A rule that is as it was read may say more than the page knows: newer programs write lists whose values hold commas.
    const stored = new Map(elementsOf(old, 'dataValidation').map(xml => [meaningOf(readRule(xml)), xml]))
    // A rule that still means the same goes back as its stored XML to the letter. Others are built
    // anew from the fields that the page knows.
    const written = rules.map(rule => stored.get(meaningOf(rule)) ?? serializeRule(rule))
    return written.length > 0 ? element('dataValidations', { count: written.length }, written.join('')) : undefined
  })
}

/**
 * Reads a stored rule into the shape that the page sends, so that `meaningOf` can compare the two.
 */
function readRule(xml: string): WireRule {
  const tag = startTagOf(xml)
  const formulas = ['formula1', 'formula2'].flatMap(name => {
    const formula = firstElement(xml, name)
    // Tags go before entities are decoded. The other way round, AND(A1&lt;5,A1&gt;0) would turn
    // into text with <5,A1> in it, and that piece would be removed as a tag.
    return formula === undefined ? [] : decodeXmlEntities(formula.replaceAll(/<[^>]*>/g, ''))
  })
  // The defaults stand for absent attributes: a rule without `errorStyle` reads as "stop", which
  // is index 1.
  const [type = 'none', style = 'stop', cells = ''] = ['type', 'errorStyle', 'sqref'].map(name => readAttr(tag, name))
  const flags = ['allowBlank', 'showInputMessage', 'showErrorMessage'].map(name => [name, flagAttr(tag, name)])
  const rule = {
    type,
    formulas,
    errorStyle: ERROR_STYLES.indexOf(style),
    suppressDropdown: flagAttr(tag, 'showDropDown'),
    ...Object.fromEntries([...flags, ...TEXTS.map(name => [name, readAttr(tag, name)])]),
  }
  return { ranges: cells.split(' ').flatMap(range => parseA1Area(range) ?? []), rule }
}

/** Equal for rules that say the same of the same cells. `formulas` are those of the file, which only a rule has that was read there. */
function meaningOf({ ranges, rule }: WireRule): string {
  // A rule without `formulas` never equals a stored one: JSON writes the undefined entry as null,
  // while `readRule` gives at least an empty list. Absent and empty texts count as the same.
  const { type, formulas, errorStyle, allowBlank, suppressDropdown, showInputMessage, showErrorMessage } = rule
  const flags = [allowBlank, suppressDropdown, showInputMessage, showErrorMessage]
  return JSON.stringify([toSqref(ranges), type, formulas, errorStyle, flags, TEXTS.map(name => rule[name] ?? '')])
}

/**
 * Builds the XML of a new or changed rule and throws for whatever the file could not express.
 */
function serializeRule({ ranges, rule }: WireRule): string {
  if (ranges.length === 0) throw new DvEditError('A data-validation rule has no ranges.')
  const cells = toSqref(ranges)
  // A checkbox is turned into a list of two values first and then takes the same path as other
  // lists.
  const { type, operator, formula1, formula2 } = rule.type === 'checkbox' ? listOfCheckbox(rule) : rule
  if (type === 'listMultiple') {
    throw new DvEditError(
      `The list of ${cells}, from which several values can be picked, exists only in the sheets editor and cannot be saved to xlsx — delete the rule before saving.`,
    )
  }
  const kind = textOf(type)
  if (![...DV_TYPES, ...WITHOUT_TYPE].includes(kind)) throw new DvEditError(`Unsupported data-validation type "${kind}".`)
  const comparison = textOf(operator)
  if (comparison && !DV_OPERATORS.includes(comparison)) throw new DvEditError(`Unsupported data-validation operator "${comparison}".`)
  // An empty formula leaves no element. The number comes from the position, so a rule with just
  // the second value still writes `formula2`.
  const formulas = [formula1, formula2].map((value, at) => {
    const formula = formulaText(kind, textOf(value), cells)
    return formula && element(`formula${at + 1}`, {}, escapeXmlText(formula))
  })
  // Undefined stands for an attribute that is left out. That is done where the format's default
  // says the same, as for the operator "between".
  const attributes = {
    type: WITHOUT_TYPE.includes(kind) ? undefined : kind,
    operator: comparison === '' || comparison === 'between' || WITHOUT_OPERATOR.includes(kind) ? undefined : comparison,
    allowBlank: flag(rule.allowBlank === true),
    // In the file the flag takes the arrow of the list away.
    showDropDown: flag(kind === 'list' && rule.showDropDown === false),
    showInputMessage: flag(rule.showInputMessage === true),
    showErrorMessage: flag(rule.showErrorMessage === true),
    errorStyle: errorStyleName(rule.errorStyle),
    ...messageTexts(rule, cells),
    sqref: cells,
  }
  return element('dataValidation', attributes, formulas.join(''))
}

/** A box has a value for each of its two states. */
function listOfCheckbox({ formula1, formula2 }: Rule): Rule {
  return { type: 'list', formula1: `${textOf(formula1) || '1'},${textOf(formula2) || '0'}` }
}

/** Empty for no value. */
function formulaText(type: string, value: string, cells: string): string {
  // A date such as 2024-02-01 becomes 45323 and a time such as 6:00 becomes 0.25. Text that is
  // neither, for instance a formula, falls through to the next step.
  const asNumber = type === 'date' ? dateToSerial(value) : type === 'time' ? timeToFraction(value) : undefined
  if (asNumber !== undefined) return String(asNumber)
  // Formulas are stored without their equals sign, so the list "=A1:A3" becomes A1:A3. A list that
  // does not start with one is taken as literal values.
  if (type !== 'list' || value === '' || value.startsWith('=')) return withFutureFunctionMarkers(value.replace(/^=/, ''))
  // The length is that of the values as typed, before the quotes are added and doubled.
  if (value.length > MAX_LIST_LENGTH) {
    throw new DvEditError(
      `The list of ${cells} is longer than ${MAX_LIST_LENGTH} characters and cannot be saved to xlsx — put its values into cells and choose their range.`,
      { code: 'list-too-long', about: cells },
    )
  }
  // Literal lists are a string inside a formula, so quotes within them are doubled: 5",6" becomes
  // "5"",6""".
  return `"${value.replaceAll('"', '""')}"`
}

function errorStyleName(style: unknown): string | undefined {
  if (style === undefined) return undefined
  // The style is an index: 0 gives "information", 1 "stop", 2 "warning". An empty text would turn
  // into 0, so it is replaced by -1, which finds no style and is refused.
  const name = ERROR_STYLES[Number(textOf(style) || -1)]
  if (!name) throw new DvEditError(`Unsupported data-validation error style "${textOf(style)}".`)
  // "stop" is what files mean when they name no style, so the attribute is left out.
  return name === 'stop' ? undefined : name
}

/**
 * Passes over texts that are missing or empty and refuses those beyond the limit instead of
 * cutting them. The limits are inclusive: a title of 32 characters is written, one of 33 is
 * refused.
 */
function messageTexts(rule: Rule, cells: string): Record<string, string> {
  const texts = Object.entries(MAX_LENGTHS).flatMap(([name, maxLength]) => {
    const text = rule[name]
    if (typeof text !== 'string' || text === '') return []
    if (text.length <= maxLength) return [[name, text]]
    throw new DvEditError(`A message for ${cells} is longer than ${maxLength} characters and cannot be saved to xlsx — shorten it.`, {
      code: 'text-too-long',
    })
  })
  return Object.fromEntries(texts) as Record<string, string>
}

/**
 * Flags that are off are left out, as absent means off in the file.
 */
function flag(isOn: boolean): 1 | undefined {
  return isOn ? 1 : undefined
}
