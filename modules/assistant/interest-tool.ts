// Default interest and penalties as the model asks for them, with a table for the annex.

import type { AssistantApi } from '../../bridge'
import { getUiLang, listOf, recordOf, textLocale, textOf } from '../../common'
import { escapeXmlText } from '../../main/office-graphics/xml'
import type { AssistantTool } from './document-tools'
import { interestOf, type Interest, type InterestCase, type InterestRate } from './interest'
import { handOver } from './program-tools'

/** With one more, dates would break on a page of A4. */
const COLUMNS = 6

/**
 * A call turns the model's arguments into a case, lets interestOf calculate it and answers with
 * the result as JSON. Only an annex with a title also becomes a document. What caseOf, interestOf
 * or the check of the headings throws goes on to the caller, so its wording has to make sense to
 * the model.
 */
export function interestTool(api: AssistantApi): Omit<AssistantTool, 'label'> {
  const number = (description: string) => ({ type: 'number', description })
  // JSON has no type for dates, so they come as text. The example shows the one form that
  // interestOf accepts.
  const date = (description: string) => ({ type: 'string', description: `${description}, such as 2026-03-31` })
  return {
    name: 'calculate_interest',
    description:
      'Calculates default interest or a penalty by the day, row by row. Always use it: sums of your own may be wrong. Without a percentage it takes the reference rates of each period. Tell the user which rate was taken and from where.',
    inputSchema: {
      type: 'object',
      properties: {
        amount: number('What is owed'),
        from: date('The first day of the delay'),
        to: date('Its last day'),
        percent_a_year: number('A rate that the contract or the user gives'),
        percent_a_day: number('The same for penalties by the day'),
        points_above_reference: number('Added to the reference rate, where the law or the contract says so'),
        most_percent: number('The most that can be asked for, in percent of the amount'),
        payments: {
          type: 'array',
          items: { type: 'object', properties: { date: date('The day'), amount: number('') }, required: ['date', 'amount'] },
        },
        annex: {
          type: 'object',
          description: 'When the user wants the table as a document, in the language of the case',
          properties: {
            title: { type: 'string' },
            headings: { type: 'array', items: { type: 'string' }, description: 'All six: from, to, days, amount, rate, interest' },
            language: { type: 'string', description: 'Of title and headings, such as "pt": dates and amounts are written so, too' },
          },
          required: ['title', 'headings', 'language'],
        },
      },
      required: ['amount', 'from', 'to'],
    },
    run: async input => {
      // Little is checked here: an amount that is missing becomes NaN, which interestOf refuses
      // because it is not above 0.
      const owed = await caseOf(input, api)
      const interest = interestOf(owed)
      const annex = recordOf(input.annex)
      const title = textOf(annex.title)
      if (!title) return JSON.stringify(interest)
      const headings = Array.isArray(annex.headings) ? annex.headings.map(String) : []
      // Each line of tableOf has six cells, so any other number of headings would stand over the
      // wrong columns. This is checked before handOver, so that no such document is made.
      if (headings.length !== COLUMNS) throw new Error(`The table has ${COLUMNS} columns, each with a heading`)
      const saved = await handOver(api, {
        type: 'docx',
        title,
        text: tableOf(title, headings, localeOf(textOf(annex.language)), owed, interest),
        isTracked: false,
      })
      return `${JSON.stringify(interest)}\nThe annex: ${saved}`
    },
  }
}

/**
 * A rate of the user's own replaces the reference rates, and the points are then ignored. It holds
 * from the first day of the delay, since interestOf needs a rate for that day. With 0.5 percent a
 * day the divisor is 1, so 50,000 bring 250 a day; a rate of a year is divided by 365.
 */
async function caseOf(input: Record<string, unknown>, api: AssistantApi): Promise<InterestCase> {
  const { amount, from, to, percent_a_year: aYear, percent_a_day: aDay, points_above_reference: points, most_percent: most } = input
  // Where both are given, the rate by the day wins, in line with the choice of daysOfRate below. A
  // rate of 0 counts as given.
  const own = aDay ?? aYear
  // A missing date becomes the word "undefined", which interestOf then refuses as no date.
  const [first, last] = [String(from), String(to)]
  return {
    amount: Number(amount),
    from: first,
    to: last,
    rates: own === undefined ? await referenceRates(api, Number(points ?? 0)) : [{ from: first, percent: Number(own) }],
    daysOfRate: aDay === undefined ? 365 : 1,
    payments: listOf(input.payments).map(payment => ({ date: textOf(payment.date), amount: Number(payment.amount) })),
    ...(most !== undefined && { mostPercent: Number(most) }),
  }
}

/**
 * The points are added to the rate of every period: 2 percent and 9 points make 11. The order of
 * the periods does not matter, as interestOf sorts them.
 */
async function referenceRates(api: AssistantApi, points: number): Promise<InterestRate[]> {
  const { rates } = await knownRates(api)
  return listOf(rates).map(({ from, percent }) => ({ from: textOf(from), percent: Number(percent) + points }))
}

/** As the service gives them: who has no account there gets none, and a model must not make some up. */
export async function knownRates(api: AssistantApi): Promise<Record<string, unknown>> {
  const known = recordOf(await api.keyRates())
  // Thrown here, the reason tells the model what to do next; an empty list would only fail later,
  // in interestOf, as a day without a known rate.
  if (listOf(known.rates).length === 0) throw new Error('The service gives no reference rates now. Ask the user for the rate')
  return known
}

/** The user's own where the model names none that there is. */
function localeOf(language: string): string {
  try {
    // A well-formed tag that the platform does not support gives an empty list, hence the
    // fallback.
    return Intl.NumberFormat.supportedLocalesOf(language)[0] ?? textLocale(getUiLang())
  } catch {
    // A malformed tag, such as "pt_PT", throws a RangeError instead.
    return textLocale(getUiLang())
  }
}

function tableOf(title: string, headings: readonly string[], locale: string, owed: InterestCase, { rows, sum, total }: Interest): string {
  // By default some languages, such as Spanish, leave four digits ungrouped, so 1000 and 10.000
  // would stand in one column in two styles.
  const money = new Intl.NumberFormat(locale, { minimumFractionDigits: 2, maximumFractionDigits: 2, useGrouping: 'always' })
  const rate = new Intl.NumberFormat(locale, { maximumFractionDigits: 4 })
  // A date without a time is read as midnight in UTC. Formatted in a zone west of it, 31 March
  // would be printed as 30 March.
  const day = new Intl.DateTimeFormat(locale, { day: '2-digit', month: '2-digit', year: 'numeric', timeZone: 'UTC' })
  // Title and headings are the model's words, so every field is escaped before it gets into the
  // markup.
  const line = (tag: 'th' | 'td', fields: readonly string[]): string =>
    `<tr>${fields.map(field => `<${tag}>${escapeXmlText(field)}</${tag}>`).join('')}</tr>`
  const lines = rows.map(({ from, to, days, amount, percent, interest }) =>
    line('td', [
      ...[from, to].map(date => day.format(new Date(date))),
      String(days),
      money.format(amount),
      `${rate.format(percent)} %`,
      money.format(interest),
    ]),
  )
  // The sum stands in the last column, under the interest of the rows.
  const end = line('th', ['', '', '', '', 'Σ', money.format(sum)])
  const { amount, mostPercent = 0 } = owed
  // This line appears only where the limit cuts the sum, so mostPercent is set by then. It names
  // the whole amount, not what payments left of it, because interestOf takes the limit from that:
  // 10 percent of 50,000 are 5,000, though the rows add up to 15,250.
  const most = total < sum ? line('th', ['', '', '', money.format(amount), `≤ ${rate.format(mostPercent)} %`, money.format(total)]) : ''
  return `<h1>${escapeXmlText(title)}</h1><table>${line('th', headings)}${lines.join('')}${end}${most}</table>`
}
