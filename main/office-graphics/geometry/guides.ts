// Guide formulas: the named numbers that adjust values and built-ins of a shape's box are combined into.

export interface Guide {
  name: string
  fmla: string
}

export type GuideEnvironment = Map<string, number>

const DEG = Math.PI / 180

/** DrawingML counts angles in 60,000ths of a degree. */
export const a2r = (angle: number): number => (angle / 60_000) * DEG

const FULL_TURN = 21_600_000

const OPERATORS: Record<string, (x: number, y: number, z: number) => number> = {
  val: x => x,
  '*/': (x, y, z) => (z === 0 ? 0 : (x * y) / z),
  '+-': (x, y, z) => x + y - z,
  '+/': (x, y, z) => (z === 0 ? 0 : (x + y) / z),
  '?:': (x, y, z) => (x > 0 ? y : z),
  abs: x => Math.abs(x),
  min: (x, y) => Math.min(x, y),
  max: (x, y) => Math.max(x, y),
  pin: (x, y, z) => Math.min(Math.max(y, x), z),
  mod: (x, y, z) => Math.hypot(x, y, z),
  sqrt: x => (x < 0 ? 0 : Math.sqrt(x)),
  at2: (x, y) => (Math.atan2(y, x) / DEG) * 60_000,
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
  cos: (x, y) => x * Math.cos(a2r(y)),
  sin: (x, y) => x * Math.sin(a2r(y)),
  tan: (x, y) => x * Math.tan(a2r(y)),
}

/** A guide sees the built-ins and the guides before it; it may redefine a built-in for those after it. */
export function evalGuides(guides: readonly Guide[], w: number, h: number): GuideEnvironment {
  const environment = builtIns(w, h)
  for (const { name, fmla } of guides) {
    const [operator = '', ...tokens] = fmla.trim().split(/\s+/)
    const [x = 0, y = 0, z = 0] = tokens.slice(0, 3).map(token => resolveToken(token, environment))
    const value = Object.hasOwn(OPERATORS, operator) ? OPERATORS[operator]!(x, y, z) : 0
    environment.set(name, Number.isFinite(value) ? value : 0)
  }
  return environment
}

/** A number as written, or the value of the guide of that name, or 0. */
export function resolveToken(token: string, environment: GuideEnvironment): number {
  const number = token.trim() === '' ? Number.NaN : Number(token)
  return Number.isFinite(number) ? number : (environment.get(token) ?? 0)
}

function builtIns(w: number, h: number): GuideEnvironment {
  const ss = Math.min(w, h)
  const parts = (name: string, value: number, divisors: readonly number[]): [string, number][] =>
    divisors.map(divisor => [`${name}d${divisor}`, value / divisor])
  return new Map([
    ['w', w],
    ['h', h],
    ['ss', ss],
    ['ls', Math.max(w, h)],
    ['hc', w / 2],
    ['vc', h / 2],
    ['l', 0],
    ['t', 0],
    ['r', w],
    ['b', h],
    ...parts('w', w, [2, 3, 4, 5, 6, 8, 10, 12, 32]),
    ...parts('h', h, [2, 3, 4, 5, 6, 8, 10, 12]),
    ...parts('ss', ss, [2, 4, 6, 8, 16, 32]),
    ...parts('c', FULL_TURN, [2, 4, 8]),
    ['3cd4', (FULL_TURN / 4) * 3],
    ['3cd8', (FULL_TURN / 8) * 3],
    ['5cd8', (FULL_TURN / 8) * 5],
    ['7cd8', (FULL_TURN / 8) * 7],
  ])
}
