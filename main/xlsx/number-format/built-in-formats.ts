// Number formats that files name by a number alone.

const WESTERN = new Map(
  Object.entries({
    1: '0',
    2: '0.00',
    3: '#,##0',
    4: '#,##0.00',
    5: '"$"#,##0_);\\("$"#,##0\\)',
    6: '"$"#,##0_);[Red]\\("$"#,##0\\)',
    7: '"$"#,##0.00_);\\("$"#,##0.00\\)',
    8: '"$"#,##0.00_);[Red]\\("$"#,##0.00\\)',
    9: '0%',
    10: '0.00%',
    11: '0.00E+00',
    12: '# ?/?',
    13: '# ??/??',
    15: 'd-mmm-yy',
    16: 'd-mmm',
    17: 'mmm-yy',
    18: 'h:mm AM/PM',
    19: 'h:mm:ss AM/PM',
    20: 'h:mm',
    21: 'h:mm:ss',
    37: '#,##0_);\\(#,##0\\)',
    38: '#,##0_);[Red]\\(#,##0\\)',
    39: '#,##0.00_);\\(#,##0.00\\)',
    40: '#,##0.00_);[Red]\\(#,##0.00\\)',
    41: '_(* #,##0_);_(* \\(#,##0\\);_(* "-"_);_(@_)',
    42: '_("$"* #,##0_);_("$"* \\(#,##0\\);_("$"* "-"_);_(@_)',
    43: '_(* #,##0.00_);_(* \\(#,##0.00\\);_(* "-"??_);_(@_)',
    44: '_("$"* #,##0.00_);_("$"* \\(#,##0.00\\);_("$"* "-"??_);_(@_)',
    45: 'mm:ss',
    46: '[h]:mm:ss',
    47: 'mm:ss.0',
    48: '##0.0E+0',
    49: '@',
  }),
)

/** For 27 to 36, then for 50 to 58, one letter each. Programs in other languages show these as short dates. */
const EAST_ASIAN: Record<string, { order: string; formats: Record<string, string> }> = {
  zh: {
    order: 'sddxltThHssdsddhHsd',
    formats: {
      s: 'yyyy"年"m"月"',
      d: 'm"月"d"日"',
      x: 'm-d-yy',
      l: 'yyyy"年"m"月"d"日"',
      t: 'h"时"mm"分"',
      T: 'h"时"mm"分"ss"秒"',
      h: '上午/下午h"时"mm"分"',
      H: '上午/下午h"时"mm"分"ss"秒"',
    },
  },
  'zh-TW': {
    order: 'sddxltThHssdhHdhHsd',
    formats: {
      s: 'e/m/d',
      d: 'e"年"m"月"d"日"',
      x: 'm/d/yy',
      l: 'yyyy"年"m"月"d"日"',
      t: 'hh"時"mm"分"',
      T: 'hh"時"mm"分"ss"秒"',
      h: '上午/下午hh"時"mm"分"',
      H: '上午/下午hh"時"mm"分"ss"秒"',
    },
  },
  ja: {
    order: 'sddxltTymssdymdymsd',
    formats: {
      s: 'ge.m.d',
      d: 'ggge"年"m"月"d"日"',
      x: 'm/d/yy',
      l: 'yyyy"年"m"月"d"日"',
      t: 'h"時"mm"分"',
      T: 'h"時"mm"分"ss"秒"',
      y: 'yyyy"年"m"月"',
      m: 'm"月"d"日"',
    },
  },
  ko: {
    order: 'sddxltTyyssdyydyysd',
    formats: {
      s: 'yyyy"年" mm"月" dd"日"',
      d: 'mm-dd',
      x: 'mm-dd-yy',
      l: 'yyyy"년" mm"월" dd"일"',
      t: 'h"시" mm"분"',
      T: 'h"시" mm"분" ss"초"',
      y: 'yyyy-mm-dd',
    },
  },
}

/** Undefined for "General". The system's short date stands for formats 14 and 22. */
export function builtInFormat(id: number, locale: string, shortDate: string): string | undefined {
  if (id === 14) return shortDate
  if (id === 22) return `${shortDate} h:mm`
  const at = id >= 27 && id <= 36 ? id - 27 : id >= 50 && id <= 58 ? id - 40 : undefined
  if (at === undefined) return WESTERN.get(String(id))
  const eastAsian = EAST_ASIAN[locale]
  return eastAsian?.formats[eastAsian.order[at]!] ?? shortDate
}
