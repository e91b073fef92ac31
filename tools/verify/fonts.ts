// Texts are as wide for the slides' layout as a browser draws them in the same face.

import { complexScriptOf } from '../../main/fonts'
import { MEASURED_PX } from '../../main/fonts/page-measuring'
import { inBrowserPage } from '../../test/fakes/browser-page'
import { arePackagesInstalled, installSystemPackages } from '../prepare.mjs'
import { slideFonts } from './slides'

/**
 * The layout and the browser have to find the same faces, so the check does not begin without
 * these.
 */
const PACKAGES = ['fonts-noto-core', 'fonts-noto-cjk', 'fonts-noto-color-emoji', 'fonts-inter-variable', 'fonts-liberation']

/** Of the width that the browser finds. */
const TOLERANCE = 0.01

const LATIN = [
  'The lessee shall return the premises.',
  'AVATAR, Type, We — “To: Yours”',
  'fi ffi fl office',
  'Ação, Größe, naïve, Žluťoučký',
]
const CYRILLIC = ['Договор купли-продажи', 'Угода ГТУ: «Київ»']

/**
 * Each family is tried with scripts that it is meant for. The texts hold kerned pairs, ligatures,
 * accents, joined letters, and emoji made of several code points.
 */
const TEXTS: Record<string, readonly string[]> = {
  // The last ones are drawn with other fonts, since its own has no such letters.
  Calibri: [...LATIN, ...CYRILLIC, 'عقد بيع', 'किराया', 'สัญญาเช่า', 'חוזה'],
  'Liberation Sans': [...LATIN, ...CYRILLIC],
  'Times New Roman': [...LATIN, ...CYRILLIC],
  'Noto Serif': [...LATIN, ...CYRILLIC],
  Inter: [...LATIN, ...CYRILLIC],
  'Noto Sans Arabic': ['عقد بيع العقار', 'يلتزم المستأجر بإعادة العين المؤجرة', 'لا إله'],
  'Noto Sans Devanagari': ['किराया अनुबंध', 'क्षेत्राधिकार और न्यायालय', 'श्री'],
  'Noto Sans Thai': ['สัญญาเช่าที่ดิน', 'ผู้เช่าต้องส่งมอบทรัพย์สินคืน', 'น้ำ'],
  'Noto Sans Hebrew': ['חוזה שכירות', 'בית המשפט המחוזי'],
  'Noto Sans CJK JP': ['賃貸借契約書、第1条（目的）', 'ソフトウェア使用許諾', '「AVA」'],
  'Noto Sans CJK SC': ['房屋租赁合同', '甲方：北京市朝阳区。'],
  'Noto Sans CJK KR': ['부동산 임대차 계약서'],
  'Noto Color Emoji': ['😀👍⚖', '👩‍⚖️', '🇵🇹🇺🇦', '👍🏽'],
}
const STYLES = [
  { bold: false, italic: false },
  { bold: true, italic: false },
  { bold: true, italic: true },
]

export async function verify(): Promise<string[]> {
  // Without the packages the widths would come from other fonts, so this one problem is returned
  // instead of many misleading ones.
  if (!installSystemPackages(PACKAGES, () => arePackagesInstalled(PACKAGES))) return [`these packages are needed: ${PACKAGES.join(', ')}`]
  const fonts = slideFonts()
  // The metrics are taken after the fonts are ready.
  await fonts.ready()
  const metrics = fonts.getFontMetrics()
  const measured = Object.entries(TEXTS).flatMap(([fontFamily, texts]) =>
    texts.flatMap(text =>
      STYLES.map(({ bold, italic }) => {
        const style = { fontFamily, bold, italic, fontSizePx: MEASURED_PX }
        // The page returns its widths under this key, so it has to differ for each combination of
        // family, style and text, as in "Inter, bold: fi ffi fl office".
        const key = `${fontFamily}${bold ? ', bold' : ''}${italic ? ', italic' : ''}: ${text}`
        // The family asked for may be replaced by another, as with Calibri. The page gets the one
        // that the layout really uses; otherwise two different faces would be compared.
        return { key, text, family: metrics.displayFamily!(style, text), bold, italic, width: metrics.measure(text, style) }
      }),
    ),
  )
  // Texts in complex scripts are measured by another function in the page than the rest. A text is
  // in exactly one of the two lists, so merging the results by key loses none.
  const shaped = measured.filter(({ text }) => complexScriptOf(text))
  const plain = measured.filter(({ text }) => !complexScriptOf(text))
  const drawn = await inBrowserPage('test/fakes/font-page.ts', page =>
    page.evaluate(async texts => ({ ...measureDrawn(texts.plain), ...(await measureGiven(texts.shaped, [])) }), { plain, shaped }),
  )
  return measured.flatMap(({ key, width, family }) => {
    const inPage = drawn[key]!
    // The difference counts in relation to the browser's width: 100.5 instead of 100 is 0.5 % and
    // passes, 102 is 2 % and does not. Too narrow is as wrong as too wide.
    const isSame = Math.abs(width / inPage - 1) <= TOLERANCE
    return isSame ? [] : [`${key} (${family}): ${width.toFixed(1)} instead of ${inPage.toFixed(1)}`]
  })
}
