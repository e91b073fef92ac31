// Numbers of clauses in words, in the languages that the program knows to count in: "Article One", "Cláusula Primeiro".

interface Words {
  /** Below twenty, from one. */
  ones: string
  /**
   * From twenty, or from ten when `ones` stops at nine.
   */
  tens: string
  /**
   * From one hundred; empty where the writer builds the word itself.
   */
  hundreds: string
  /** Between tens and ones, and behind hundreds. */
  joint: string
  afterHundred: string
}

/**
 * `joined` takes the hundreds as a single digit, so larger numbers have no words.
 */
const MOST = 999

const ENGLISH: Words = {
  ones: 'one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen',
  tens: 'twenty thirty forty fifty sixty seventy eighty ninety',
  hundreds: '',
  joint: '-',
  afterHundred: ' ',
}
const PORTUGUESE: Words = {
  ones: 'um dois três quatro cinco seis sete oito nove dez onze doze treze catorze quinze dezasseis dezassete dezoito dezanove',
  tens: 'vinte trinta quarenta cinquenta sessenta setenta oitenta noventa',
  hundreds: 'cento duzentos trezentos quatrocentos quinhentos seiscentos setecentos oitocentos novecentos',
  joint: ' e ',
  afterHundred: ' e ',
}
/** Each part of a number is an ordinal by itself. */
const PORTUGUESE_ORDINALS: Words = {
  ones: 'primeiro segundo terceiro quarto quinto sexto sétimo oitavo nono',
  tens: 'décimo vigésimo trigésimo quadragésimo quinquagésimo sexagésimo septuagésimo octogésimo nonagésimo',
  hundreds: 'centésimo ducentésimo trecentésimo quadringentésimo quingentésimo sexcentésimo septingentésimo octingentésimo noningentésimo',
  joint: ' ',
  afterHundred: ' ',
}
/**
 * Only words below twenty, which always end the number, so replacing the last word is enough.
 */
const BRAZILIAN: Record<string, string> = { dezasseis: 'dezesseis', dezassete: 'dezessete', dezanove: 'dezenove', catorze: 'quatorze' }
const ENGLISH_ORDINALS: Record<string, string> = {
  one: 'first',
  two: 'second',
  three: 'third',
  five: 'fifth',
  eight: 'eighth',
  nine: 'ninth',
  twelve: 'twelfth',
}

/** Nothing for other languages, and for numbers that no list reaches. */
export function numberInWords(value: number, isOrdinal: boolean, language: string): string | undefined {
  // Only the first two letters choose the writer: "pt-BR" and "pt-PT" share one, which gets the
  // whole tag to tell them apart.
  const wordsOf = WRITERS[language.slice(0, 2).toLowerCase()]
  if (!wordsOf || value < 1 || value > MOST) return undefined
  const words = wordsOf(value, isOrdinal, language)
  return words[0]!.toUpperCase() + words.slice(1)
}

const WRITERS: Partial<Record<string, (value: number, isOrdinal: boolean, language: string) => string>> = {
  en: (value, isOrdinal) => {
    const words = joined(value, ENGLISH, hundred => `${ENGLISH.ones.split(' ')[hundred - 1]} hundred`)
    if (!isOrdinal) return words
    // Only the last word becomes an ordinal: "forty-two" gives "forty-second", "twenty" gives
    // "twentieth", "one hundred" gives "one hundredth".
    return words.replace(/[a-z]+$/, last => ENGLISH_ORDINALS[last] ?? (last.endsWith('y') ? `${last.slice(0, -1)}ieth` : `${last}th`))
  },
  pt: (value, isOrdinal, language) => {
    // Exactly 100 has its own word; "cento" serves 101 to 199.
    if (!isOrdinal && value === 100) return 'cem'
    const set = isOrdinal ? PORTUGUESE_ORDINALS : PORTUGUESE
    const words = joined(value, set, hundred => set.hundreds.split(' ')[hundred - 1]!)
    // The pattern knows plain letters only, so "três" matches just its "s", which is not in the
    // table and stays.
    return /^pt-br/i.test(language) ? words.replace(/[a-z]+$/, last => BRAZILIAN[last] ?? last) : words
  },
}

/**
 * Splits a value from 1 to 999 into hundreds and rest. 142 in Portuguese: "cento", then "quarenta"
 * and "dois", joined to "cento e quarenta e dois".
 */
function joined(value: number, { ones, tens, joint, afterHundred }: Words, hundredOf: (hundreds: number) => string): string {
  const below = ones.split(' ')
  const rest = value % 100
  // Some languages have words up to nineteen.
  const base = below.length === 9 ? 1 : 2
  const ten = Math.floor(rest / 10)
  // Index -1 yields undefined, which the filter drops: a rest of 0 leaves no words, and 20 leaves
  // only the ten.
  const small = rest <= below.length ? [below[rest - 1]] : [tens.split(' ')[ten - base], below[(rest % 10) - 1]]
  const parts = small.filter(Boolean).join(joint)
  const hundreds = Math.floor(value / 100)
  // Filtering out an empty rest keeps 200 from ending in a joint.
  return hundreds === 0 ? parts : [hundredOf(hundreds), parts].filter(Boolean).join(afterHundred)
}
