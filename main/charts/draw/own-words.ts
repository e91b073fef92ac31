// What a chart says by itself, as other programs do.

import { getUiLang, type Lang } from '../../../common'
import type { ChartTrendLine, TrendKind } from '../model'

/**
 * Supplies the names a chart gives to series and trend lines by itself, in the language of the
 * user interface. Both functions ask for that language on each call and look up its row in one
 * table, so no text is kept between calls. The keys for trend lines are the kinds of the model,
 * which lets a kind serve directly as the key of its word.
 */
type Words = Record<TrendKind | 'series', string>

/**
 * All arguments are strings, so the compiler can't notice two that are swapped; each row below
 * must keep this order.
 */
const words = (series: string, linear: string, exp: string, log: string, poly: string, power: string, movingAvg: string): Words => ({
  series,
  linear,
  exp,
  log,
  poly,
  power,
  movingAvg,
})

/**
 * A language without a row fails to compile, which is why the lookups need no fallback.
 */
const WORDS: Record<Lang, Words> = {
  ar: words('السلسلة', 'خطي', 'أسي', 'لوغاريتمي', 'متعدد الحدود', 'قوة', 'متوسط متحرك'),
  de: words('Datenreihe', 'Linear', 'Exponentiell', 'Logarithmisch', 'Polynomisch', 'Potenz', 'Gleitender Durchschnitt'),
  en: words('Series', 'Linear', 'Exponential', 'Logarithmic', 'Polynomial', 'Power', 'Moving average'),
  es: words('Serie', 'Lineal', 'Exponencial', 'Logarítmica', 'Polinómica', 'Potencial', 'Media móvil'),
  fr: words('Série', 'Linéaire', 'Exponentielle', 'Logarithmique', 'Polynomiale', 'Puissance', 'Moyenne mobile'),
  he: words('סדרה', 'ליניארי', 'מעריכי', 'לוגריתמי', 'פולינומי', 'חזקה', 'ממוצע נע'),
  hi: words('शृंखला', 'रैखिक', 'घातांकी', 'लघुगणकीय', 'बहुपद', 'घात', 'गतिमान औसत'),
  id: words('Seri', 'Linear', 'Eksponensial', 'Logaritmik', 'Polinomial', 'Pangkat', 'Rata-rata bergerak'),
  it: words('Serie', 'Lineare', 'Esponenziale', 'Logaritmica', 'Polinomiale', 'Potenza', 'Media mobile'),
  ja: words('系列', '線形', '指数', '対数', '多項式', '累乗', '移動平均'),
  ko: words('계열', '선형', '지수', '로그', '다항식', '거듭제곱', '이동 평균'),
  ms: words('Siri', 'Linear', 'Eksponen', 'Logaritma', 'Polinomial', 'Kuasa', 'Purata bergerak'),
  nl: words('Reeks', 'Lineair', 'Exponentieel', 'Logaritmisch', 'Polynoom', 'Macht', 'Voortschrijdend gemiddelde'),
  pl: words('Seria', 'Liniowa', 'Wykładnicza', 'Logarytmiczna', 'Wielomianowa', 'Potęgowa', 'Średnia ruchoma'),
  pt: words('Série', 'Linear', 'Exponencial', 'Logarítmica', 'Polinomial', 'Potência', 'Média móvel'),
  ru: words('Ряд', 'Линейная', 'Экспоненциальная', 'Логарифмическая', 'Полиномиальная', 'Степенная', 'Скользящее среднее'),
  th: words('ชุดข้อมูล', 'เชิงเส้น', 'เอ็กซ์โพเนนเชียล', 'ลอการิทึม', 'พหุนาม', 'ยกกำลัง', 'ค่าเฉลี่ยเคลื่อนที่'),
  zh: words('系列', '线性', '指数', '对数', '多项式', '幂', '移动平均'),
  'zh-TW': words('數列', '線性', '指數', '對數', '多項式', '乘冪', '移動平均'),
}

/**
 * Counts from 0, so index 0 gives "Series 1" in English.
 */
export function numberedSeries(index: number): string {
  return `${WORDS[getUiLang()].series} ${index + 1}`
}

/**
 * A name of its own goes first and is used as it stands. Otherwise a linear trend of the series
 * "Sales" becomes "Linear (Sales)" in English.
 */
export function trendName({ name, kind }: ChartTrendLine, series = ''): string {
  return name ?? `${WORDS[getUiLang()][kind]} (${series})`
}
