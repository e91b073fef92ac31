// What the positions of symbol fonts show, as Unicode. A position that is not listed has no character that is known for sure.

/** Each row is the first code and the characters from there on. */
type Rows = readonly (readonly [code: number, characters: string])[]

const SYMBOL: Rows = [
  [34, '∀'],
  [36, '∃'],
  [65, 'ΑΒΧΔΕΦΓΗΙ'],
  [75, 'ΚΛΜΝΟΠΘΡΣΤΥ'],
  [87, 'ΩΞΨΖ'],
  [97, 'αβχδεφγηι'],
  [107, 'κλμνοπθρστυ'],
  [119, 'ωξψζ'],
  [163, '≤'],
  [165, '∞'],
  [171, '↔←↑→↓°±'],
  [179, '≥×'],
  [182, '∂•÷≠≡≈…'],
  [196, '⊗⊕∅∩∪⊃'],
  [204, '⊂'],
  [206, '∈'],
  [209, '∇'],
  [213, '∏√⋅¬∧∨'],
  [229, '∑'],
  [242, '∫'],
]

const WINGDINGS: Rows = [
  [33, '✏✂'],
  [40, '☎'],
  [42, '✉'],
  [69, '☜☞☝☟'],
  [74, '☺😐☹'],
  [108, '●❍■❑❒'],
  [117, '◆❖'],
  [120, '⌧'],
  [167, '▪□'],
  [171, '★'],
  [216, '➢'],
  [223, '←→↑↓↖↗↙↘'],
  [251, '✗✓☒☑'],
]

/** The marks that people put into tables. */
const WEBDINGS: Rows = [
  [97, '✔'],
  [99, '□'],
  [103, '■'],
  [110, '●'],
  [114, '✖'],
]

const WINGDINGS_2: Rows = [[149, '•●●●◦○○○◉◉▪■■■□□□□']]

/** Keys are font names in lower case. "Wingdings 3" is known as a symbol font only. */
export const SYMBOL_FONT_MAPS: ReadonlyMap<string, ReadonlyMap<number, string>> = new Map(
  Object.entries({ symbol: SYMBOL, wingdings: WINGDINGS, 'wingdings 2': WINGDINGS_2, 'wingdings 3': [], webdings: WEBDINGS }).map(
    ([font, rows]) => [
      font,
      new Map(rows.flatMap(([code, characters]) => Array.from(characters, (character, index) => [code + index, character] as const))),
    ],
  ),
)
