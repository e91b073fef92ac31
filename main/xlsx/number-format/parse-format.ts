// A number format's code as sections, each with its condition and the pieces that it writes.

export type FormatToken =
  | { kind: 'text'; text: string }
  /** Repeated over the room that the cell has left. */
  | { kind: 'fill'; text: string }
  /** A place for a digit: "0", "#" or "?"; a digit from 1 to 9 belongs to a fixed denominator. */
  | { kind: 'digit'; text: string }
  | { kind: 'point' | 'comma' | 'percent' | 'slash' | 'general' | 'string' }
  | { kind: 'exponent'; sign: '+' | '-' }
  /** Letters that ask for one part of a date or time, such as "yyyy". Minutes are "n", to be told from months. */
  | { kind: 'date'; letter: string; length: number }
  | { kind: 'elapsed'; letter: string; length: number }
  | { kind: 'half-day'; texts: readonly [string, string] }
  | { kind: 'second-digits'; length: number }

export interface FormatSection {
  type: 'number' | 'fraction' | 'date' | 'text' | 'general'
  condition?: FormatCondition
  tokens: readonly FormatToken[]
  /** The language that names of months and days come in, as the code of the operating system. */
  language?: number
  /** "#" and six digits. */
  color?: string
}

export interface FormatCondition {
  operator: string
  limit: number
}

const PIECE =
  /"([^"]*)"?|\\(.)|_(.)|\*(.)|\[([^\]]*)\]|(General)|(AM\/PM|A\/P|上午\/下午|午前\/午後|오전\/오후)|(E[+-])|(y+|m+|d+|h+|s+|a{3,}|g+|e+|b+)|([0#?]|[1-9])|(.)/gisu
const CONDITION = /^(<=|>=|<>|<|>|=)\s*(-?[\d.]+(?:E[+-]?\d+)?)$/i
const CURRENCY = /^\$([^-]*)(?:-([0-9a-f]+))?$/i
/** As the first eight of the numbered colours, but that green is a bright one there. */
const COLORS: Record<string, string> = {
  black: '#000000',
  white: '#ffffff',
  red: '#ff0000',
  green: '#00ff00',
  blue: '#0000ff',
  yellow: '#ffff00',
  magenta: '#ff00ff',
  cyan: '#00ffff',
}
/** "[Color1]" to "[Color56]". */
const NUMBERED_COLORS =
  '000000 ffffff ff0000 00ff00 0000ff ffff00 ff00ff 00ffff 800000 008000 000080 808000 800080 008080 c0c0c0 808080 9999ff 993366 ffffcc ' +
  'ccffff 660066 ff8080 0066cc ccccff 000080 ff00ff ffff00 00ffff 800080 800000 008080 0000ff 00ccff ccffff ccffcc ffff99 99ccff ff99cc ' +
  'cc99ff ffcc99 3366ff 33cccc 99cc00 ffcc00 ff9900 ff6600 666699 969696 003366 339966 003300 333300 993300 993366 333399 333333'
const MARKS = { '.': 'point', ',': 'comma', '%': 'percent', '/': 'slash', '@': 'string' } as const

const known = new Map<string, readonly FormatSection[]>()
const KNOWN_FORMATS = 1000

export function parseFormat(code: string): readonly FormatSection[] {
  const found = known.get(code)
  if (found) return found
  if (known.size >= KNOWN_FORMATS) known.clear()
  const sections = splitSections(code).map(parseSection)
  known.set(code, sections)
  return sections
}

function colorOf(bracket: string): string | undefined {
  const name = bracket.toLowerCase()
  if (Object.hasOwn(COLORS, name)) return COLORS[name]
  const numbered = NUMBERED_COLORS.split(' ')[Number(/^color ?(\d+)$/.exec(name)?.[1]) - 1]
  return numbered && `#${numbered}`
}

/** At semicolons outside of quotes, brackets and escapes. */
function splitSections(code: string): string[] {
  const sections = ['']
  for (const [piece] of code.matchAll(/"[^"]*"?|\[[^\]]*\]?|[\\_*].|;|[^"[\\_*;]+|[\\_*]$/gsu)) {
    if (piece === ';') sections.push('')
    else sections[sections.length - 1] += piece
  }
  return sections
}

function parseSection(code: string): FormatSection {
  const tokens: FormatToken[] = []
  let condition: FormatCondition | undefined
  let language: number | undefined
  let color: string | undefined
  const text = (written: string): void => {
    if (written) tokens.push({ kind: 'text', text: written })
  }
  for (const [whole, quoted, escaped, space, fill, bracket, general, halfDay, exponent, letters, digit, other] of code.matchAll(PIECE)) {
    if (quoted !== undefined) text(quoted)
    else if (escaped !== undefined) text(escaped)
    // As wide as the character that follows.
    else if (space !== undefined) text(' ')
    else if (fill !== undefined) tokens.push({ kind: 'fill', text: fill })
    else if (bracket !== undefined) {
      const compared = CONDITION.exec(bracket)
      const currency = CURRENCY.exec(bracket)
      if (compared) condition = { operator: compared[1]!, limit: Number(compared[2]) }
      else if (currency) {
        text(currency[1]!)
        if (currency[2]) language = Number.parseInt(currency[2], 16)
      } else if (colorOf(bracket)) color = colorOf(bracket)
      else if (/^(?:h+|m+|s+)$/i.test(bracket)) {
        tokens.push({ kind: 'elapsed', letter: bracket[0]!.toLowerCase().replace('m', 'n'), length: bracket.length })
      }
    } else if (general) tokens.push({ kind: 'general' })
    else if (halfDay) {
      // "am/pm" is always shown in capitals, "a/p" as written.
      const [morning, evening] = (halfDay.length === 5 ? halfDay.toUpperCase() : halfDay).split('/')
      tokens.push({ kind: 'half-day', texts: [morning!, evening!] })
    } else if (exponent) tokens.push({ kind: 'exponent', sign: exponent[1] as '+' | '-' })
    else if (letters) tokens.push({ kind: 'date', letter: letters[0]!.toLowerCase(), length: letters.length })
    else if (digit) tokens.push({ kind: 'digit', text: digit })
    else if (other! in MARKS) tokens.push({ kind: MARKS[other as keyof typeof MARKS] })
    else text(whole)
  }
  return { ...typed(tokens), ...(condition && { condition }), ...(language !== undefined && { language }), ...(color && { color }) }
}

function typed(tokens: FormatToken[]): Pick<FormatSection, 'type' | 'tokens'> {
  const has = (...kinds: FormatToken['kind'][]): boolean => tokens.some(({ kind }) => kinds.includes(kind))
  if (has('date', 'elapsed', 'half-day')) return { type: 'date', tokens: asDate(tokens) }
  if (has('general')) return { type: 'general', tokens }
  if (has('string')) return { type: 'text', tokens }
  const slash = tokens.findIndex(({ kind }) => kind === 'slash')
  const isFraction =
    slash > 0 && tokens.slice(slash).some(({ kind }) => kind === 'digit') && tokens.slice(0, slash).some(({ kind }) => kind === 'digit')
  return { type: isFraction ? 'fraction' : 'number', tokens }
}

/** An "m" next to hours or seconds stands for minutes, and zeros after a point for parts of a second. Other marks of numbers are plain text. */
function asDate(numeric: readonly FormatToken[]): FormatToken[] {
  const tokens = withSecondDigits(numeric)
  const isTime = (token: FormatToken | undefined, letters: string): boolean =>
    (token?.kind === 'date' || token?.kind === 'elapsed') && letters.includes(token.letter)
  const parts = tokens.filter(({ kind }) => kind === 'date' || kind === 'elapsed')
  const written: Partial<Record<FormatToken['kind'], string>> = { point: '.', comma: ',', percent: '%', slash: '/', string: '@' }
  return tokens.map(token => {
    if (token.kind === 'digit') return { kind: 'text', text: token.text }
    const mark = written[token.kind]
    if (mark) return { kind: 'text', text: mark }
    if (token.kind !== 'date' || token.letter !== 'm' || token.length > 2) return token
    const at = parts.indexOf(token)
    return isTime(parts[at - 1], 'h') || isTime(parts[at + 1], 's') ? { ...token, letter: 'n' } : token
  })
}

function withSecondDigits(tokens: readonly FormatToken[]): FormatToken[] {
  const found: FormatToken[] = []
  for (let at = 0; at < tokens.length; at++) {
    const token = tokens[at]!
    let end = at + 1
    while (token.kind === 'point' && isZero(tokens[end])) end++
    found.push(end > at + 1 ? { kind: 'second-digits', length: end - at - 1 } : token)
    at = end - 1
  }
  return found
}

function isZero(token: FormatToken | undefined): boolean {
  return token?.kind === 'digit' && token.text === '0'
}
