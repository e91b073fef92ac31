// Where lines hold on to shapes. Files tell such a place by its number, and all programs count the places of a form alike.

export interface ConnectionSite {
  /** From the middle of the shape, before anything mirrors or turns it. */
  x: number
  y: number
}

interface ShapeForm {
  presetGeometry?: string
  adjust?: Readonly<Record<string, number>>
  width: number
  height: number
}

/** Shares of width and height, from the upper left corner. */
type Place = readonly [x: number, y: number]

const SIDES: readonly Place[] = [
  [0.5, 0],
  [0, 0.5],
  [0.5, 1],
  [1, 0.5],
]

const [NEAR, FAR] = [0.5 - Math.SQRT1_2 / 2, 0.5 + Math.SQRT1_2 / 2]
const ROUND: readonly Place[] = [
  [0.5, 0],
  [NEAR, NEAR],
  [0, 0.5],
  [NEAR, FAR],
  [0.5, 1],
  [FAR, FAR],
  [1, 0.5],
  [FAR, NEAR],
]

interface Form {
  /** What the form's handle takes of the shorter side, where nobody has moved it. */
  usual?: number
  /** `across` and `down` are what it takes of width and height. */
  places: (across: number, down: number) => readonly Place[]
}

/** All others hold lines in the middles of their sides. */
const FORMS = new Map<string | undefined, Form>([
  ...['ellipse', 'donut', 'noSmoking', 'smileyFace', 'flowChartConnector', 'flowChartOr', 'flowChartSummingJunction'].map(
    (name): [string, Form] => [name, { places: () => ROUND }],
  ),
  ['triangle', { places: () => [SIDES[0]!, [0.25, 0.5], [0, 1], SIDES[2]!, [1, 1], [0.75, 0.5]] }],
  ['rtTriangle', { places: () => [[0, 0], SIDES[1]!, [0, 1], SIDES[2]!, [1, 1], [0.5, 0.5]] }],
  ['trapezoid', { usual: 0.25, places: by => [SIDES[0]!, [by / 2, 0.5], SIDES[2]!, [1 - by / 2, 0.5]] }],
  [
    'parallelogram',
    { usual: 0.25, places: by => [SIDES[0]!, [0.5 + by / 2, 0], [1 - by / 2, 0.5], [0.5 - by / 2, 1], SIDES[2]!, [by / 2, 0.5]] },
  ],
  ['pentagon', { places: () => [SIDES[0]!, [0, 0.382], [0.191, 1], SIDES[2]!, [0.809, 1], [1, 0.382]] }],
  ['hexagon', { usual: 0.25, places: by => [SIDES[3]!, [1 - by, 1], [by, 1], SIDES[1]!, [by, 0], [1 - by, 0]] }],
  [
    'octagon',
    {
      usual: 0.29289,
      places: (by, down) => [
        [1, down],
        [1, 1 - down],
        [1 - by, 1],
        [by, 1],
        [0, 1 - down],
        [0, down],
        [by, 0],
        [1 - by, 0],
      ],
    },
  ],
])

export function connectionSites({ presetGeometry, adjust, width, height }: ShapeForm): ConnectionSite[] {
  const { usual = 0, places } = FORMS.get(presetGeometry) ?? { places: () => SIDES }
  const taken = (adjust?.['adj'] === undefined ? usual : adjust['adj'] / 100_000) * Math.min(width, height)
  return places(taken / (width || 1), taken / (height || 1)).map(([x, y]) => ({ x: (x - 0.5) * width, y: (y - 0.5) * height }))
}
