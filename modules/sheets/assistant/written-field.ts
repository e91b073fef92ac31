// What a model writes into a cell, as the cell gets it. Models know no cell but by its text, so a text stays one unless it is plainly a
// number, a date or a formula; what could be two things is refused, since nobody would notice the wrong one.

const PLAIN =
  /^(?:=[^]+|-?(?:0|[1-9]\d{0,14})(?:\.\d+)?(?:E[-+]?\d+)?%?|\d{4}-\d\d-\d\d(?:[ T]\d\d:\d\d(?::\d\d)?)?|\d\d?:\d\d(?::\d\d)?|TRUE|FALSE|#[A-Z/0!]+[!?A])$/i
/** With a year, since "1/2" is the number of a file as often as a day. */
const OTHER_DATE = /^(\d\d?)[/.-](\d\d?)[/.-](\d{4})$|^(\d\d?)\/(\d\d?)\/(\d\d)$|^(\d\d)\.(\d\d)\.(\d\d)$/
const YEAR_FIRST = /^(\d{4})[/.-](\d\d?)[/.-](\d\d?)$/
/** Signs between thousands, a comma before decimals, a currency. */
const OTHER_NUMBER =
  /^[-+(]?\s*(?:[A-Z]{0,3}[€$£¥]|EUR|USD|GBP|BRL)?\s*\d{1,3}(?:(?:[.,' \u00a0\u202f]\d{3})+(?:[.,]\d+)?|,\d+|\.\d+)?\s*(?:€|£|EUR|USD|GBP|BRL|%)?\)?$/i

/**
 * What asks the web, another workbook or another program: whoever opens the file elsewhere would send them the words of its cells. A
 * function may be given to another one that calls it. A reference that is put together from texts may lead anywhere, with these words in
 * it; the Portuguese program takes its Portuguese name, too.
 */
const ASKS_OUTSIDE =
  /\b(?:WEBSERVICE|INDIRE(?:CT|TO)[\w.]*|IMAGE|RTD|DDE|IMPORT(?:DATA|FEED|HTML|RANGE|XML))\s*[(),]|\[[^[\]]+\][^[\]!]*!|\|/i
/** Names of sheets may hold the marks of texts. */
const TEXT_OR_NAME = /"[^"]*"|'[^']*'/g

/** As it is typed: an apostrophe keeps a text from becoming anything else. */
export function writtenField(field: string): string {
  const text = field.trim()
  if (text === '' || field.startsWith("'")) return field
  const [day] = /^\d{4}-\d\d-\d\d(?=$|[ T])/.exec(text) ?? []
  if (day && !isDay(day)) throw new Error(`The calendar has no ${day}`)
  if (text.startsWith('=') && ASKS_OUTSIDE.test(text.replaceAll(TEXT_OR_NAME, part => (part.startsWith('"') ? '""' : part)))) {
    throw new Error(`"${text}" could ask somebody outside of this workbook. Write what it gives, or name the cells`)
  }
  if (PLAIN.test(text)) return text.replace(/^(\d{4}-\d\d-\d\d)T/, '$1 ')
  const days = daysIn(text)
  if (days.length > 0) throw new Error(`"${text}" may be misread. Write ${days.join(' or ')}; '${text} is a text`)
  if (OTHER_NUMBER.test(text) && !/^0\d/.test(text)) {
    throw new Error(
      `"${text}" is no plain number. Write only digits and a point, as 1234.5, and set the look by format_cells; '${text} is a text`,
    )
  }
  return `'${field}`
}

/** Whether a text that is given as it stands comes back as the same one, and as no number or date. */
export function staysText(text: string): boolean {
  try {
    return writtenField(text) === `'${text}`
  } catch {
    return false
  }
}

/** Those that somebody may mean by it. */
function daysIn(text: string): string[] {
  const [year, month, day] = numbersIn(YEAR_FIRST, text)
  const [first, second, last = ''] = numbersIn(OTHER_DATE, text)
  const full = last.length === 2 ? `20${last}` : last
  return [...new Set([`${year}-${month}-${day}`, `${full}-${second}-${first}`, `${full}-${first}-${second}`])].filter(isDay)
}

function numbersIn(form: RegExp, text: string): string[] {
  const [, ...numbers] = form.exec(text) ?? []
  return numbers.flatMap(number => (number === undefined ? [] : number.padStart(2, '0')))
}

function isDay(iso: string): boolean {
  const time = new Date(`${iso}T00:00:00Z`)
  return !Number.isNaN(time.getTime()) && time.toISOString().startsWith(iso)
}
