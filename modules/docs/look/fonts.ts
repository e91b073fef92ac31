// How high lines are in fonts.

import { fontStack } from '../../../common'
import { lineHeights } from './font-heights'

const LINE_RATIO = 1.17
const MEASURED_DOTS = 100
/** Word processors set lines of East Asian fonts three tenths higher than the fonts ask for. */
const EAST_ASIAN: readonly (readonly [RegExp, number])[] = [
  [/^(?:n?simsun|simhei|kaiti|fangsong|p?mingliu|dfkai|batang|gulim|dotum|gungsuh|ms p?(?:gothic|mincho)|ms ui gothic)/, 1.3],
  [/^(?:宋体|新宋体|黑体|楷体|仿宋|新?細明體|標楷體|바탕|굴림|돋움|궁서|ms p?(?:ゴシック|明朝))/, 1.3],
  [/^(?:microsoft (?:yahei|jhenghei)|微软雅黑|微軟正黑體|malgun gothic|맑은 고딕)/, 1.72],
  [/^(?:yu (?:gothic|mincho)|游(?:ゴシック|明朝))/, 1.67],
  [/^(?:meiryo|メイリオ)/, 1.95],
]

/** Where they are not installed, what is drawn instead has other heights than the program that wrote the document found. */
const KNOWN = new Map([
  ['arial black', 1.4102],
  ['cambria', 1.1724],
  ['candara', 1.2207],
  ['comic sans ms', 1.3936],
  ['consolas', 1.1709],
  ['constantia', 1.2207],
  ['corbel', 1.2207],
  ['georgia', 1.1362],
  ['segoe ui', 1.3301],
  ['tahoma', 1.207],
  ['trebuchet ms', 1.1611],
  ['verdana', 1.2153],
])

/** The height of a plain line in sizes of the font; where the program does not know the font, as the browser finds it. */
export function lineRatios(page: Document): (family: string) => number {
  const known = new Map<string, number>()
  return family => {
    const ratio =
      known.get(family) ?? eastAsianRatio(family) ?? lineHeights.get(family) ?? KNOWN.get(family.toLowerCase()) ?? measure(page, family)
    known.set(family, ratio)
    return ratio
  }
}

export function isEastAsian(family: string): boolean {
  return eastAsianRatio(family) !== undefined
}

function eastAsianRatio(family: string): number | undefined {
  const name = family.normalize('NFKC').toLowerCase()
  return EAST_ASIAN.find(([pattern]) => pattern.test(name))?.[1]
}

/** The browser rounds to dots of the screen: with as many of them for each letter, all screens find the same. */
function measure(page: Document, family: string): number {
  const size = MEASURED_DOTS / devicePixelRatio
  const probe = page.createElement('div')
  probe.style.cssText = `position:absolute;visibility:hidden;white-space:pre;line-height:normal;font-size:${size}px;font-family:${fontStack([family])}`
  probe.textContent = 'x'
  page.body.append(probe)
  const height = probe.getBoundingClientRect().height
  probe.remove()
  return height > 0 ? Math.round((height / size) * 1000) / 1000 : LINE_RATIO
}
