// The data validation of a worksheet, written anew from the complete list of its rules.

import { element, hasTag } from '../../../office-graphics/markup'
import { escapeXmlText } from '../../../office-graphics/xml'
import type { WorkbookDvState } from '../../contract'
import { editWorksheetChild, toSqref, withFutureFunctionMarkers, RefusedError } from '../../package'
import { textOf } from '../record-text'
import { dateToSerial, timeToFraction } from './typed-dates'

const DV_TYPES = ['whole', 'decimal', 'list', 'date', 'time', 'textLength', 'custom']
const WITHOUT_TYPE = ['any', 'none']
const WITHOUT_OPERATOR = [...WITHOUT_TYPE, 'list', 'custom']
const DV_OPERATORS = ['between', 'notBetween', 'equal', 'notEqual', 'greaterThan', 'greaterThanOrEqual', 'lessThan', 'lessThanOrEqual']
/** By the page's numbers. Files need not say that an error stops. */
const DV_ERROR_STYLE_NAMES = new Map([
  ['0', 'information'],
  ['1', undefined],
  ['2', 'warning'],
])
/** A file with longer texts counts as damaged. */
const MAX_LENGTHS = { errorTitle: 32, error: 255, promptTitle: 32, prompt: 255 }
const MAX_LIST_LENGTH = 255

type WireRule = WorkbookDvState['rules'][number]
type Rule = WireRule['rule']

class DvEditError extends RefusedError {}

export function applyDvRules(worksheetXml: string, rules: readonly WireRule[]): string {
  if (hasTag(worksheetXml, 'x14:dataValidation')) {
    throw new DvEditError('This sheet has extended (x14) data validation — editing its rules is not supported yet.', {
      code: 'validation-kept',
    })
  }
  const written = rules.map(serializeRule)
  return editWorksheetChild(worksheetXml, 'dataValidations', () =>
    written.length > 0 ? element('dataValidations', { count: written.length }, written.join('')) : undefined,
  )
}

function serializeRule({ ranges, rule }: WireRule): string {
  if (ranges.length === 0) throw new DvEditError('A data-validation rule has no ranges.')
  const cells = toSqref(ranges)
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
  const formulas = [formula1, formula2].map((value, at) => {
    const formula = formulaText(kind, textOf(value), cells)
    return formula && element(`formula${at + 1}`, {}, escapeXmlText(formula))
  })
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
  const asNumber = type === 'date' ? dateToSerial(value) : type === 'time' ? timeToFraction(value) : undefined
  if (asNumber !== undefined) return String(asNumber)
  if (type !== 'list' || value === '' || value.startsWith('=')) return withFutureFunctionMarkers(value.replace(/^=/, ''))
  if (value.length > MAX_LIST_LENGTH) {
    throw new DvEditError(
      `The list of ${cells} is longer than ${MAX_LIST_LENGTH} characters and cannot be saved to xlsx — put its values into cells and choose their range.`,
      { code: 'list-too-long', about: cells },
    )
  }
  return `"${value.replaceAll('"', '""')}"`
}

function errorStyleName(style: unknown): string | undefined {
  if (style === undefined) return undefined
  const number = textOf(style)
  if (!DV_ERROR_STYLE_NAMES.has(number)) throw new DvEditError(`Unsupported data-validation error style "${number}".`)
  return DV_ERROR_STYLE_NAMES.get(number)
}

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

function flag(isOn: boolean): 1 | undefined {
  return isOn ? 1 : undefined
}
