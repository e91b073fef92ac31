// A Russian contract names whoever signs for a company in the genitive: "в лице генерального директора Иванова Ивана Ивановича". The
// registers have it in the nominative. Endings decide; whoever shows the result asks the user to check it.

type Gender = 'male' | 'female' | 'unknown'

/** The first ending that fits is replaced; a word that none fits stays. */
type Endings = readonly (readonly [ending: RegExp, genitive: string])[]

/** Behind these no "ы" is written. */
const SOFT_A: Endings[0] = [/(?<=[гкхжчшщ])а$/iu, 'и']

const ADJECTIVE: Endings = [
  [/ый$/u, 'ого'],
  [/(?<=[гкх])ий$/u, 'ого'],
  [/ий$/u, 'его'],
  [/ой$/u, 'ого'],
  [/(?<=[жчшщ])ая$/u, 'ей'],
  [/ая$/u, 'ой'],
  [/яя$/u, 'ей'],
]

const NOUN: Endings = [
  [/[ьй]$/u, 'я'],
  [/я$/u, 'и'],
  SOFT_A,
  [/а$/u, 'ы'],
  [/лец$/u, 'льца'],
  [/ец$/u, 'ца'],
  [/(?<=[бвгджзклмнпрстфхцчшщ])$/u, 'а'],
]

const FEMALE_SURNAME: Endings = [
  [/(?<=[оеё]в|[иы]н)а$/iu, 'ой'],
  [/ая$/iu, 'ой'],
  [/яя$/iu, 'ей'],
]

const MALE_SURNAME: Endings = [
  [/[иы]й$/iu, 'ого'],
  [/ой$/iu, 'ого'],
  // Седых, Коваленко: they stay.
  [/(?<=[иы]х|[оеиую])$/iu, ''],
  [/[ьй]$/iu, 'я'],
  SOFT_A,
  [/а$/iu, 'ы'],
  [/я$/iu, 'и'],
  [/(?<=[бвгджзклмнпрстфхцчшщ])$/iu, 'а'],
]

const FEMALE_NAME: Endings = [[/[яь]$/iu, 'и'], SOFT_A, [/а$/iu, 'ы']]

const MALE_NAME: Endings = [
  [/(?<=^п)ётр$/iu, 'етра'],
  [/(?<=^пав)ел$/iu, 'ла'],
  [/(?<=^л)ев$/iu, 'ьва'],
  [/[ьй]$/iu, 'я'],
  [/я$/iu, 'и'],
  SOFT_A,
  [/а$/iu, 'ы'],
  [/(?<=[бвгджзклмнпрстфхцчшщ])$/iu, 'а'],
]

const PATRONYMIC: Endings = [
  [/(?<=ич)$/iu, 'а'],
  [/(?<=[вчш]н)а$/iu, 'ы'],
]

const MALE_NAMES_IN_A = /(?:никита|илья|фома|кузьма|лука|савва|данила|гаврила)$/

/** What follows one of these stays as it is written. */
const POSITIONS = new Map([
  ['генеральный директор', 'генерального директора'],
  ['директор', 'директора'],
  ['исполнительный директор', 'исполнительного директора'],
  ['управляющий директор', 'управляющего директора'],
  ['финансовый директор', 'финансового директора'],
  ['коммерческий директор', 'коммерческого директора'],
  ['технический директор', 'технического директора'],
  ['управляющий', 'управляющего'],
  ['управляющая', 'управляющей'],
  ['управляющая организация', 'управляющей организации'],
  ['управляющая компания', 'управляющей компании'],
  ['заведующий', 'заведующего'],
  ['заведующая', 'заведующей'],
  ['президент', 'президента'],
  ['вице-президент', 'вице-президента'],
  ['председатель', 'председателя'],
  ['председатель правления', 'председателя правления'],
  ['председатель совета директоров', 'председателя совета директоров'],
  ['заместитель генерального директора', 'заместителя генерального директора'],
  ['заместитель директора', 'заместителя директора'],
  ['глава', 'главы'],
  ['руководитель', 'руководителя'],
  ['индивидуальный предприниматель', 'индивидуального предпринимателя'],
  ['управляющий партнёр', 'управляющего партнёра'],
  ['управляющий партнер', 'управляющего партнера'],
  ['исполнительный орган', 'исполнительного органа'],
  ['ликвидатор', 'ликвидатора'],
  ['конкурсный управляющий', 'конкурсного управляющего'],
  ['арбитражный управляющий', 'арбитражного управляющего'],
  ['внешний управляющий', 'внешнего управляющего'],
  ['учредитель', 'учредителя'],
  ['единственный участник', 'единственного участника'],
])

export function positionGenitive(position: string): string {
  const words = wordsOf(position)
  for (let known = words.length; known > 0; known--) {
    const genitive = POSITIONS.get(words.slice(0, known).join(' ').toLowerCase())
    if (genitive) return [keepCase(words[0]!, genitive), ...words.slice(known)].join(' ')
  }
  // What follows the noun is in the genitive already, or in another case that it keeps.
  const noun = words.findIndex(word => !ADJECTIVE.some(([ending]) => ending.test(word.toLowerCase())))
  const declined = (word: string, index: number): string => {
    if (noun >= 0 && index > noun) return word
    return keepCase(word, withEnding(word.toLowerCase(), index === noun ? NOUN : ADJECTIVE))
  }
  return words.map(declined).join(' ')
}

/** The genitive of "surname, given name, patronymic", as registers write it. What follows these stays. */
export function fullNameGenitive(fullName: string): string {
  const isFemale = genderOf(fullName) === 'female'
  const endings = [isFemale ? FEMALE_SURNAME : MALE_SURNAME, isFemale ? FEMALE_NAME : MALE_NAME, PATRONYMIC]
  return wordsOf(fullName)
    .map((word, index) => withEnding(word, endings[index] ?? []))
    .join(' ')
}

export function genderOf(fullName: string): Gender {
  const [, given = '', patronymic = ''] = wordsOf(fullName.toLowerCase())
  if (patronymic.endsWith('ич')) return 'male'
  if (/[вчш]на$/.test(patronymic)) return 'female'
  if (!given) return 'unknown'
  return /[ая]$/.test(given) && !MALE_NAMES_IN_A.test(given) ? 'female' : 'male'
}

export function nameWithInitials(fullName: string): string {
  const [surname = '', ...others] = wordsOf(fullName)
  return [surname, ...others.map(name => `${name[0]!.toUpperCase()}.`)].join(' ')
}

/** A name written in capitals gets small letters. */
export function titleCaseName(name: string): string {
  const text = name.trim()
  return isAllCaps(text) ? text.toLowerCase().replace(/(?<=^|[\s-])\S/gu, letter => letter.toUpperCase()) : text
}

export function sentenceCasePosition(position: string): string {
  const text = position.trim()
  return isAllCaps(text) ? keepCase(text, text.toLowerCase()) : text
}

function isAllCaps(text: string): boolean {
  return text === text.toUpperCase() && text !== text.toLowerCase()
}

function keepCase(source: string, declined: string): string {
  const first = source.charAt(0)
  return first === first.toUpperCase() ? declined.charAt(0).toUpperCase() + declined.slice(1) : declined
}

function withEnding(word: string, endings: Endings): string {
  const [ending, genitive] = endings.find(([fits]) => fits.test(word)) ?? []
  return ending ? word.replace(ending, genitive!) : word
}

function wordsOf(text: string): string[] {
  return text.split(/\s+/).filter(word => word !== '')
}
