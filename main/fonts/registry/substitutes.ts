// Families of the same kind, for those that are not there under any name.

import { PLATFORM, classifyFamily, familiesAlike } from '../../../common'
import type { SubstScript } from '../text-metrics'

const JA_RE =
  /[\u3040-\u30ff]|mincho|meiryo|hiragino|osaka|yugoth|yu gothic|yu mincho|ms (?:ui )?(?:p?gothic|p?mincho)|明朝|biz ud|kozuka|小塚|(?:sans|serif) jp\b/i
const KO_RE =
  /[\uac00-\ud7a3\u1100-\u11ff\u3130-\u318f]|malgun|batang|gulim|dotum|gungsuh|myeongjo|myungjo|nanum|korean|hangul|apple (?:sd )?gothic|applemyungjo|(?:sans|serif) kr\b/i
const TC_RE =
  /jhenghei|mingliu|biaukai|dfkai|kaiu|正黑|細明|標楷|蘋方|儷[黑宋]|-繁|繁體|pingfang (?:tc|hk)|(?:heiti|songti|kaiti|lihei|lisong) tc|(?:sans|serif) (?:tc|hk)\b/i

const SUBSTITUTES = {
  serif: ['Georgia', 'Times New Roman'],
  sans: ['Arial', 'Verdana'],
  mono: ['Courier New'],
}

const CJK_SUBSTITUTES: Record<SubstScript, Record<'serif' | 'sans', { mac: readonly string[]; others: readonly string[] }>> = {
  sc: {
    serif: { mac: ['Songti SC', 'SimSun'], others: ['SimSun'] },
    sans: { mac: ['Microsoft YaHei', 'PingFang SC', 'Heiti SC'], others: ['Microsoft YaHei', 'DengXian', 'SimSun'] },
  },
  ja: {
    serif: { mac: ['Hiragino Mincho ProN'], others: ['Yu Mincho', 'MS Mincho'] },
    sans: { mac: ['Hiragino Sans'], others: ['Yu Gothic', 'Meiryo', 'MS Gothic'] },
  },
  ko: {
    serif: { mac: ['Batang', 'AppleMyungjo', 'Apple SD Gothic Neo'], others: ['Batang', 'Malgun Gothic'] },
    sans: { mac: ['Malgun Gothic', 'Apple SD Gothic Neo', 'AppleGothic'], others: ['Malgun Gothic', 'Gulim'] },
  },
  tc: {
    serif: { mac: ['Songti TC'], others: ['PMingLiU', 'Microsoft JhengHei'] },
    sans: { mac: ['PingFang TC', 'Heiti TC', 'Songti TC'], others: ['Microsoft JhengHei'] },
  },
}

/** In the order in which they are tried. Some of the last ones go with the program, so that every text has a face to be measured in. */
export function substitutesFor(family: string, substScript?: SubstScript, platform = PLATFORM): readonly string[] {
  const script = substScript ?? classifyCjkScript(family)
  const kind = classifyFamily(family)
  const ofScript = script ? CJK_SUBSTITUTES[script][kind === 'serif' ? 'serif' : 'sans'][platform === 'mac' ? 'mac' : 'others'] : []
  return [...ofScript, ...familiesAlike(family), ...SUBSTITUTES[kind]]
}

/** Never "sc": names of simplified Chinese families tell it less surely than the text does. */
function classifyCjkScript(family: string): 'ja' | 'ko' | 'tc' | undefined {
  const name = family.normalize('NFKC')
  if (JA_RE.test(name)) return 'ja'
  if (KO_RE.test(name)) return 'ko'
  return TC_RE.test(name) ? 'tc' : undefined
}
