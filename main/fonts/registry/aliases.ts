// Other names under which a family may be installed, and the families that have the same widths. A name may also be that of a font file.

import { familiesOfSameWidths, fontNameKey } from '../../../common'

/**
 * Tried as a file name, the first takes endings from the wanted style, so a bold request also
 * looks for it with "w7" and "w6" behind it. The second names one weight outright.
 */
const HIRAGINO_SANS = ['ヒラギノ角ゴシック', 'ヒラギノ角ゴシック W3']
const HIRAGINO_MINCHO = ['ヒラギノ明朝 ProN']
/**
 * Aliases are not looked up for aliases of their own, so the Hiragino names are spread into this
 * list. They stand last and serve only when no Yu Gothic name leads to a face.
 */
const YU_GOTHIC = ['YuGothM', 'YuGothB', 'YuGothR', 'YuGothic', ...HIRAGINO_SANS]
const YU_MINCHO = ['YuMin', 'YuMinDB', 'YuMincho', ...HIRAGINO_MINCHO]
const MEIRYO = ['Meiryo', ...HIRAGINO_SANS]
const MS_GOTHIC = ['MSGothic', ...HIRAGINO_SANS]
const MS_MINCHO = ['MSMincho', ...HIRAGINO_MINCHO]

/** Families that share their aliases, and these in the order in which they are tried. */
const ALIASES: readonly (readonly [readonly string[], readonly string[]])[] = [
  [['宋体'], ['SimSun', 'Songti']],
  [['黑体'], ['SimHei', 'Heiti SC']],
  [['微软雅黑'], ['Microsoft YaHei', 'MSYH']],
  [['楷体'], ['KaiTi', 'Kaiti SC']],
  [['仿宋'], ['FangSong', 'STFangsong']],
  [['helvetica', 'helvetica neue'], ['Arial']],
  [
    ['calibri', 'calibri light'],
    ['Carlito', 'Arial'],
  ],
  [
    ['lucida sans unicode', 'lucida sans'],
    ['Lucida Grande', 'Arial'],
  ],
  [['yu gothic', 'yu gothic ui', '游ゴシック', '游ゴシック体'], YU_GOTHIC],
  [['yu mincho', '游明朝'], YU_MINCHO],
  [['meiryo', 'メイリオ', 'meiryo ui'], MEIRYO],
  [['ms gothic', 'ms pgothic', 'ms ui gothic', 'ms ゴシック', 'ms pゴシック'], MS_GOTHIC],
  [['ms mincho', 'ms pmincho', 'ms 明朝', 'ms p明朝'], MS_MINCHO],
  [['hiragino sans', 'hiragino kaku gothic pron', 'hiragino kaku gothic pro', 'ヒラギノ角ゴシック'], HIRAGINO_SANS],
  [['hiragino mincho pron', 'hiragino mincho pro', 'ヒラギノ明朝'], HIRAGINO_MINCHO],
  [['malgun gothic'], ['Malgun', 'MalgunBD']],
  [['맑은 고딕'], ['Malgun Gothic', 'Malgun']],
  [['바탕', '바탕체', 'batangche', 'gungsuh', '궁서'], ['Batang']],
  [['굴림', 'gulimche', 'dotum', '돋움'], ['Gulim']],
  [['나눔고딕'], ['NanumGothic']],
  [['나눔바른고딕'], ['NanumBarunGothic', 'NanumGothic']],
  [['나눔명조'], ['NanumMyeongjo']],
  [['나눔스퀘어'], ['NanumSquare', 'NanumGothic']],
  [['microsoft jhenghei'], ['MSJH']],
  [['微軟正黑體'], ['Microsoft JhengHei', 'MSJH']],
  [['pmingliu'], ['MingLiU']],
  [['新細明體'], ['PMingLiU', 'MingLiU']],
  [['細明體'], ['MingLiU']],
  [['dfkai-sb'], ['KaiU', 'BiauKai']],
  [['標楷體'], ['DFKai-SB', 'KaiU', 'BiauKai']],
  [['pingfang tc', 'pingfang sc'], ['PingFang']],
  [
    ['heiti tc', 'heiti sc'],
    ['STHeiti Light', 'STHeiti Medium'],
  ],
  [['songti tc', 'songti sc'], ['Songti']],
  [['宋體'], ['Songti', 'PMingLiU', 'MingLiU']],
]

/**
 * Families of a group share one list: "calibri" and "calibri light" both lead to Carlito, then
 * Arial. A family entered in two groups would keep only the later list.
 */
const ALIAS_MAP = new Map(ALIASES.flatMap(([families, aliases]) => families.map(family => [fontNameKey(family), aliases] as const)))

/**
 * The order matters, because the registry takes the first name that yields a face: listed aliases
 * come before families of the same widths. The set drops repeats and keeps the earlier place. A
 * family without an entry gets only those of the same widths, if there are some.
 */
export function aliasesOf(family: string): readonly string[] {
  return [...new Set([...(ALIAS_MAP.get(fontNameKey(family)) ?? []), ...familiesOfSameWidths(family)])]
}
