// The money of a country, as number formats write it.

/** Before or behind the number, as people write it. Where a language is spoken in several countries, in the one that the program is made for. */
const OF_LANGUAGES: Partial<Record<string, string>> = {
  en: '"$"0',
  ja: '"¥"0',
  zh: '"¥"0',
  'zh-TW': '"NT$"0',
  ko: '"₩"0',
  nl: '"€" 0',
  ru: '0 "₽"',
  hi: '"₹"0',
  th: '"฿"0',
  pl: '0 "zł"',
  he: '0 "₪"',
  id: '"Rp" 0',
  ms: '"RM" 0',
}

/** English is written in many countries, and Portuguese in two. There the system's region tells. */
const OF_REGIONS: Record<string, Partial<Record<string, string>>> = {
  en: {
    GB: '"£"0',
    IN: '"₹"0',
    ZA: '"R"0',
    CH: '"CHF" 0',
    ...Object.fromEntries('AT BE CY DE EE ES FI FR GR HR IE IT LT LU LV MT NL PT SI SK'.split(' ').map(region => [region, '"€"0'])),
  },
  pt: { BR: '"R$" 0' },
}

/** A format code in which "0" stands for the number. `lang`: one of the program's languages. */
export function usualMoney(lang: string, region = ''): string {
  return OF_REGIONS[lang]?.[region] ?? OF_LANGUAGES[lang] ?? '0 "€"'
}
