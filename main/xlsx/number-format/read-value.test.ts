/*
 * Checks that typed text yields the value and number format that its language implies, and that
 * formatted values can be read back. One table keyed by language drives both tests: the first uses
 * its short dates and cases, the second only its short dates. In both, `valueWriting` turns
 * language and short date into the rules that `readValue` follows. The first test feeds it typed
 * texts and a common list that has to stay unread; the second takes its texts from `formatValue`,
 * so a change to either formatter or reader can break it.
 */
import { expect, test } from 'vitest'
import { formatValue } from './format-value'
import { readValue, valueWriting } from './read-value'

/** 1 March 2025. */
const MARCH = 45_717

/** What stands in the cell then, with the format that it gets; texts stay what they are. */
type Cases = readonly (readonly [typed: string, value: number | 'text', numberFormat?: string])[]

/** File marks, exhibits, receipts, clauses, telephones and accounts: in no language are they numbers or dates. */
const NEVER = (
  'R2025001 R007 R-2 R1 12R A4 2025-001 2025/001 24-1107 12/2024 1.2.3 5-2-3 +351-912-345-678 12345678901234567 RM- No.5 §12 1a ' +
  'Art.5 PT50003506510000000000000 31/02/2025 1/13/2025x C-12/24 T-1/89 10:75 1,2,3 € $ - % . 1.º 2.ª'
).split(' ')

/**
 * The short date does two jobs: the order of its letters decides how digits are read, and it is
 * itself the format expected for full dates. "Mar-25" shows the first: under 'm/d/yyyy' the order
 * is "mdy" and 25 can be a day, so it is 25 March, MARCH + 24; under 'dd/mm/yyyy' in en-GB it is
 * March 2025, so MARCH. "Mar-99" cannot be a day, which leaves March 1999, 36220. A case without a
 * third entry expects no number format.
 */
const LANGUAGES: Record<string, readonly [shortDate: string, cases: Cases]> = {
  en: [
    'm/d/yyyy',
    [
      ['1,250.50', 1250.5, '#,##0.00'],
      ['\u22121,250.50', -1250.5, '#,##0.00'],
      ['$1,250', 1250, '"$"#,##0'],
      ['3/1/2025', MARCH, 'm/d/yyyy'],
      ['1 Mar', MARCH, 'd-mmm'],
      ['March 1', MARCH, 'd-mmm'],
      ['Mar 1st, 2025', MARCH, 'm/d/yyyy'],
      ['1 Sept 2025', 45_901, 'm/d/yyyy'],
      ['0 1/4', 0.25, '# ?/?'],
      ['2 11/16', 2.6875, '# ??/??'],
      ['1.250,50', 'text'],
      ['RM12', 'text'],
      ['1 Marc', 'text'],
      ['Mar 2025', MARCH, 'mmm-yy'],
      ['March, 2025', MARCH, 'mmm-yy'],
      ['Mar-25', MARCH + 24, 'd-mmm'],
      ['Mar-99', 36_220, 'mmm-yy'],
    ],
  ],
  'en-GB': [
    'dd/mm/yyyy',
    [
      ['1/3/2025', MARCH, 'dd/mm/yyyy'],
      ['Mar-25', MARCH, 'mmm-yy'],
      ['Mar 25', MARCH + 24, 'd-mmm'],
    ],
  ],
  pt: [
    'dd/mm/yyyy',
    [
      ['1.250,50 €', 1250.5, '#,##0.00 "€"'],
      ['R$ 1.250,50', 1250.5, '"R$"#,##0.00'],
      ['1 250,5', 1250.5, '#,##0.00'],
      ['50 000', 50_000, '#,##0'],
      ['912 345 678', 'text'],
      ['12,5 %', 0.125, '0.00%'],
      ['1/3', MARCH, 'd-mmm'],
      ['1 mar', MARCH, 'd-mmm'],
      ['1 de março', MARCH, 'd-mmm'],
      ['1 de março de 2025', MARCH, 'dd/mm/yyyy'],
      ['1-mar-25', MARCH, 'dd/mm/yyyy'],
      ['1.5', 'text'],
      ['março 1', 'text'],
      ['mar/25', MARCH, 'mmm/yy'],
      ['Mar 2025', MARCH, 'mmm-yy'],
      ['março de 2025', MARCH, 'mmm-yy'],
      ['03/2025', 'text'],
      ['marca 25', 'text'],
      ['912 345 678', 'text'],
    ],
  ],
  de: [
    'd.m.yyyy',
    [
      ['1.250,50 €', 1250.5, '#,##0.00 "€"'],
      ['1.3.2025', MARCH, 'd.m.yyyy'],
      ['01.03.25', MARCH, 'd.m.yyyy'],
      ['1.3.', MARCH, 'd-mmm'],
      ['1. März', MARCH, 'd-mmm'],
      ['1. März 2025', MARCH, 'd.m.yyyy'],
      ['1.3', 'text'],
      ['1 March', 'text'],
      ['März 2025', MARCH, 'mmm-yy'],
      ['Mär. 25', MARCH, 'mmm-yy'],
    ],
  ],
  fr: [
    'dd/mm/yyyy',
    [
      ['1 250,50 €', 1250.5, '#,##0.00 "€"'],
      ['1\u202f250', 1250, '#,##0'],
      ['1er mars', MARCH, 'd-mmm'],
      ['1er mars 2025', MARCH, 'dd/mm/yyyy'],
      ['01/03/2025 14:30', MARCH + 14.5 / 24, 'dd/mm/yyyy h:mm'],
      ['06 12 34 56 78', 'text'],
      ['mars 2025', MARCH, 'mmm-yy'],
      ['févr.-25', 45_689, 'mmm-yy'],
    ],
  ],
  es: [
    'd/m/yyyy',
    [
      ['1.250,50', 1250.5, '#,##0.00'],
      ['1 de marzo', MARCH, 'd-mmm'],
      ['1 de marzo del 2025', MARCH, 'd/m/yyyy'],
      ['1-mar-2025', MARCH, 'd/m/yyyy'],
      ['marzo de 2025', MARCH, 'mmm-yy'],
    ],
  ],
  it: [
    'dd/mm/yyyy',
    [
      ['€ 1.250,50', 1250.5, '"€"#,##0.00'],
      ['1 marzo', MARCH, 'd-mmm'],
      ['1º marzo 2025', MARCH, 'dd/mm/yyyy'],
      ['mar-25', MARCH, 'mmm-yy'],
    ],
  ],
  nl: [
    'd-m-yyyy',
    [
      ['€ 1.250,50', 1250.5, '"€"#,##0.00'],
      ['1-3-2025', MARCH, 'd-m-yyyy'],
      ['1 mrt', MARCH, 'd-mmm'],
      ['1 maart 2025', MARCH, 'd-m-yyyy'],
      ['mrt-25', MARCH, 'mmm-yy'],
    ],
  ],
  pl: [
    'd.mm.yyyy',
    [
      ['1 250,50 zł', 1250.5, '#,##0.00 "zł"'],
      ['1.03.2025', MARCH, 'd.mm.yyyy'],
      ['1 marca', MARCH, 'd-mmm'],
      ['1 marca 2025', MARCH, 'd.mm.yyyy'],
      ['marzec 2025', MARCH, 'mmm-yy'],
    ],
  ],
  ru: [
    'dd.mm.yyyy',
    [
      ['1 250,50 ₽', 1250.5, '#,##0.00 "₽"'],
      ['01.03.2025', MARCH, 'dd.mm.yyyy'],
      ['1 марта', MARCH, 'd-mmm'],
      ['1 марта 2025 г.', MARCH, 'dd.mm.yyyy'],
      ['март 2025 г.', MARCH, 'mmm-yy'],
    ],
  ],
  id: [
    'd/m/yyyy',
    [
      ['Rp 1.250.000', 1_250_000, '"Rp"#,##0'],
      ['1 Maret 2025', MARCH, 'd/m/yyyy'],
      ['Maret 2025', MARCH, 'mmm-yy'],
    ],
  ],
  ms: [
    'd/m/yyyy',
    [
      ['RM1,250.50', 1250.5, '"RM"#,##0.00'],
      ['1 Mac', MARCH, 'd-mmm'],
      ['Mac-25', MARCH, 'mmm-yy'],
    ],
  ],
  ja: [
    'yyyy/m/d',
    [
      ['1,250円', 1250, '#,##0 "円"'],
      ['１２５０', 1250],
      ['￥1,250', 1250, '"¥"#,##0'],
      ['2025/3/1', MARCH, 'yyyy/m/d'],
      ['2025年3月1日', MARCH, 'yyyy/m/d'],
      ['3月1日', MARCH, 'd-mmm'],
      ['3/1', MARCH, 'd-mmm'],
      ['2025年3月', MARCH, 'yyyy"年"m"月"'],
    ],
  ],
  zh: [
    'yyyy/m/d',
    [
      ['1,250.5元', 1250.5, '#,##0.00 "元"'],
      ['2025年3月1日', MARCH, 'yyyy/m/d'],
      ['１２％', 0.12, '0%'],
      ['2025年3月', MARCH, 'yyyy"年"m"月"'],
    ],
  ],
  'zh-TW': [
    'yyyy/m/d',
    [
      ['NT$1,250', 1250, '"NT$"#,##0'],
      ['3月1日', MARCH, 'd-mmm'],
      ['2025年3月', MARCH, 'yyyy"年"m"月"'],
    ],
  ],
  ko: [
    'yyyy. m. d.',
    [
      ['1,250원', 1250, '#,##0 "원"'],
      ['2025. 3. 1.', MARCH, 'yyyy. m. d.'],
      ['2025-03-01', MARCH, 'yyyy. m. d.'],
      ['2025년 3월 1일', MARCH, 'yyyy. m. d.'],
      ['2025년 3월', MARCH, 'yyyy"년"m"월"'],
    ],
  ],
  th: [
    'd/m/yyyy',
    [
      ['฿1,250', 1250, '"฿"#,##0'],
      ['๑๒๕๐', 1250],
      ['1 มี.ค. 2025', MARCH, 'd/m/yyyy'],
      ['1 มีนาคม', MARCH, 'd-mmm'],
      ['มี.ค. 2025', MARCH, 'mmm-yy'],
    ],
  ],
  ar: [
    'd/m/yyyy',
    [
      ['١٢٥٠٫٥', 1250.5],
      ['١/٣/٢٠٢٥', MARCH, 'd/m/yyyy'],
      ['1 مارس 2025', MARCH, 'd/m/yyyy'],
      ['مارس 2025', MARCH, 'mmm-yy'],
    ],
  ],
  he: [
    'd.m.yyyy',
    [
      ['₪1,250.50', 1250.5, '"₪"#,##0.00'],
      ['1 במרץ 2025', MARCH, 'd.m.yyyy'],
      ['1.3.2025', MARCH, 'd.m.yyyy'],
      ['1.3', 1.3],
      ['מרץ 2025', MARCH, 'mmm-yy'],
    ],
  ],
  hi: [
    'd/m/yyyy',
    [
      ['₹1,23,456.50', 123_456.5, '"₹"#,##0.00'],
      ['१२५०', 1250],
      ['1 मार्च 2025', MARCH, 'd/m/yyyy'],
      ['मार्च 2025', MARCH, 'mmm-yy'],
    ],
  ],
}

test('what people type in their languages is the number or date that they mean, or stays a text', () => {
  for (const [language, [shortDate, cases]] of Object.entries(LANGUAGES)) {
    // `valueWriting` takes the year from the clock. Cases such as "1 Mar" expect a day in 2025, so
    // the year is pinned after the spread; before it, the current year would win.
    const writing = { ...valueWriting(language, shortDate), year: 2025 }
    for (const [typed, value, numberFormat] of cases) {
      // An unread text gives undefined, which becomes 'text' here and leaves the format undefined
      // too, so a two-entry case matches. `kind` is not compared.
      const found = readValue(typed, writing)
      // Equality is exact, without a tolerance. "14:30" still matches 14.5 / 24, because the
      // reader divides 52200 by 86400, the same ratio, which rounds to the same double. The
      // message names text and language, as one test runs through all of them and stops at the
      // first mismatch.
      expect([found?.value ?? 'text', found?.numberFormat], `${typed} in ${language}`).toEqual([value, numberFormat])
    }
    // These fail at different steps: "€" has no digit, "12345678901234567" has 17 digits where 15
    // are the limit, "1.2.3" ends in a year of one digit, and "10:75" has no such minute. A looser
    // pattern for one language can thus show up here under another.
    for (const text of NEVER) expect(readValue(text, writing), `${text} in ${language}`).toBeUndefined()
  }
})

test('each language reads what it shows', () => {
  for (const [language, [shortDate]] of Object.entries(LANGUAGES)) {
    // The current year may stay here, since the date formats below all write theirs.
    const writing = valueWriting(language, shortDate)
    // Each value has to survive its own format, or rounding would look like a reading error:
    // -1234567.5 needs just one decimal, 0.25 is a whole percentage and half a day is exactly
    // 12:00:00. The third row tries full month names, or year-first digits where the short date
    // begins with the year.
    for (const [value, code] of [
      [MARCH, shortDate],
      [MARCH + 0.5, `${shortDate} hh:mm:ss`],
      [MARCH, shortDate.startsWith('y') ? 'yyyy-mm-dd' : 'd mmmm yyyy'],
      [-1_234_567.5, '#,##0.0'],
      [0.25, '0%'],
    ] as const) {
      // The formatter gets the very separators that the reader will use. With a decimal comma and
      // points between thousands, "-1.234.567,5" loses its points, then its comma becomes a point.
      const shown = formatValue(value, code, { locale: language, separators: writing.separators })
      // Only the value has to return, not the format; an unread text gives undefined and fails.
      expect(readValue(shown, writing)?.value, `${shown} in ${language}`).toBe(value)
    }
  }
})
