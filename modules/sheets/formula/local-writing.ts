// Formulas as people write and read them in their language: with the names of functions that they know, semicolons between arguments and a
// decimal comma. Files and the engine have the English writing.

import { getUiLang } from '../../../common'
import { argumentsOf } from './functions'
import { formulaTokens, type Token } from './tokens'

/** In the Portuguese of Portugal; only names that other programs have too. */
const PORTUGUESE = `
  ADDRESS ENDEREÇO AGGREGATE AGREGAR AND E AVERAGE MÉDIA AVERAGEIF MÉDIA.SE AVERAGEIFS MÉDIA.SE.S CEILING ARRED.EXCESSO CELL CÉL
  CHAR CARÁT CHOOSE SELECIONAR CLEAN LIMPARB CODE CÓDIGO COLUMN COL COLUMNS COLS CONCATENATE CONCATENAR COUNT CONTAR
  COUNTA CONTAR.VAL COUNTBLANK CONTAR.VAZIO COUNTIF CONTAR.SE COUNTIFS CONTAR.SE.S CUMIPMT PGTOJURACUM CUMPRINC PGTOCAPACUM
  DATE DATA DATEDIF DATADIF DATEVALUE DATA.VALOR DAY DIA DAYS DIAS DAYS360 DIAS360 DOLLAR MOEDA EDATE DATAM EFFECT EFETIVA
  EOMONTH FIMMÊS EVEN PAR EXACT EXATO FACT FATORIAL FALSE FALSO FILTER FILTRAR FIND LOCALIZAR FIXED FIXA FLOOR ARRED.DEFEITO
  FORECAST PREVISÃO FV VF GCD MDC HLOOKUP PROCH HOUR HORA HYPERLINK HIPERLIGAÇÃO IF SE IFERROR SE.ERRO IFNA SE.ND IFS SE.S
  INDEX ÍNDICE INDIRECT INDIRETO IPMT IPGTO IRR TIR ISBLANK É.CÉL.VAZIA ISERROR É.ERRO ISNA É.NÃO.DISP ISNUMBER É.NÚM
  ISOWEEKNUM NUMSEMISO ISTEXT É.TEXTO LARGE MAIOR LCM MMC LEFT ESQUERDA LEN NÚM.CARACT LOOKUP PROC LOWER MINÚSCULAS MATCH CORRESP
  MAX MÁXIMO MAXIFS MÁXIMO.SE.S MEDIAN MED MID SEG.TEXTO MIN MÍNIMO MINIFS MÍNIMO.SE.S MINUTE MINUTO MOD RESTO MODE MODA MONTH MÊS
  MROUND MARRED NA NÃO.DISP NETWORKDAYS DIATRABALHOTOTAL NETWORKDAYS.INTL DIATRABALHOTOTAL.INTL NOT NÃO NOW AGORA NPV VAL
  NUMBERVALUE VALOR.NÚMERO ODD ÍMPAR OFFSET DESLOCAMENTO OR OU PERCENTILE PERCENTIL PMT PGTO POWER POTÊNCIA PPMT PPGTO
  PRODUCT PRODUTO PROPER INICIAL.MAIÚSCULA PV VA QUARTILE QUARTIL QUOTIENT QUOCIENTE RAND ALEATÓRIO RANDBETWEEN ALEATÓRIOENTRE
  RANK ORDEM RATE TAXA REPLACE SUBSTITUIR REPT REPETIR RIGHT DIREITA ROUND ARRED ROUNDDOWN ARRED.PARA.BAIXO ROUNDUP ARRED.PARA.CIMA
  ROW LIN ROWS LINS SEARCH PROCURAR SECOND SEGUNDO SEQUENCE SEQUÊNCIA SIGN SINAL SLN AMORT SMALL MENOR SORT ORDENAR
  SORTBY ORDENARPOR SQRT RAIZQ STDEV DESVPAD SUBSTITUTE SUBST SUM SOMA SUMIF SOMA.SE SUMIFS SOMA.SE.S SUMPRODUCT SOMARPRODUTO
  SUMSQ SOMARQUAD TEXT TEXTO TEXTJOIN UNIRTEXTO TIME TEMPO TIMEVALUE VALOR.TEMPO TODAY HOJE TRANSPOSE TRANSPOR TREND TENDÊNCIA
  TRIM COMPACTAR TRUE VERDADEIRO TRUNC TRUNCAR TYPE TIPO UNIQUE EXCLUSIVOS UPPER MAIÚSCULAS VALUE VALOR VLOOKUP PROCV
  WEEKDAY DIA.SEMANA WEEKNUM NÚMSEMANA WORKDAY DIATRABALHO WORKDAY.INTL DIATRABALHO.INTL XIRR XTIR XLOOKUP PROCX XMATCH CORRESPX
  XNPV XVAL YEAR ANO YEARFRAC FRAÇÃOANO
`

/** As they are called in Brazil, where no function of Portugal has that name. They are understood, and shown as above. */
const BRAZILIAN = `
  AVERAGEIF MÉDIASE AVERAGEIFS MÉDIASES CEILING TETO CHAR CARACT CHOOSE ESCOLHER CLEAN TIRAR COUNT CONT.NÚM COUNTA CONT.VALORES COUNTIF CONT.SE
  COUNTIFS CONT.SES DATEDIF DATADIF FILTER FILTRO FIXED DEF.NÚM.DEC HYPERLINK HIPERLINK IFERROR SEERRO IFNA SENÃODISP IFS SES
  ISBLANK ÉCÉL.VAZIA ISERROR ÉERROS ISNA ÉNÃO.DISP ISNUMBER ÉNÚM ISTEXT ÉTEXTO LOWER MINÚSCULA MAXIFS MÁXIMOSES MID EXT.TEXTO
  MINIFS MÍNIMOSES MODE MODO NUMBERVALUE VALORNUMÉRICO OFFSET DESLOC PROPER PRI.MAIÚSCULA PV VP REPLACE MUDAR
  ROUNDDOWN ARREDONDAR.PARA.BAIXO ROUNDUP ARREDONDAR.PARA.CIMA SORT CLASSIFICAR SUMIF SOMASE SUMIFS SOMASES TRIM ARRUMAR
  FLOOR ARREDMULTB NPV VPL SQRT RAIZ UNIQUE ÚNICO UPPER MAIÚSCULA WEEKDAY DIA.DA.SEMANA XNPV XVPL
`

/** Parts of a table. */
const PORTUGUESE_PARTS: Readonly<Record<string, string>> = {
  '#cabeçalhos': '#Headers',
  '#dados': '#Data',
  '#esta linha': '#This Row',
  '#totais': '#Totals',
  '#tudo': '#All',
}

/** In Brazil this is SUBSTITUTE, which is given no places in the text. */
const AMBIGUOUS = 'SUBSTITUIR'
/** Those that are the same in English are missing. */
const PORTUGUESE_ERRORS = { '#N/A': '#N/D', '#NAME?': '#NOME?', '#NULL!': '#NULO!', '#NUM!': '#NÚM!', '#VALUE!': '#VALOR!' }

const pairsOf = (names: string): [string, string][] =>
  Array.from(names.matchAll(/(\S+)\s+(\S+)/g), ([, english, local]) => [english!, local!])
const LOCAL_NAMES = new Map(pairsOf(PORTUGUESE))
const ENGLISH_NAMES = new Map(pairsOf(PORTUGUESE + BRAZILIAN).map(([english, local]) => [local, english]))

interface Piece extends Token {
  text: string
  /** Constants between braces are written alike in all languages. */
  isInArray: boolean
  isInBrackets: boolean
}

/** Those that can be calculated. */
export function localFunctionsBeginningWith(start: string): string[] {
  if (getUiLang() !== 'pt') return []
  const wanted = start.toUpperCase()
  return [...LOCAL_NAMES].flatMap(([english, name]) => (name.startsWith(wanted) && argumentsOf(english) ? name : []))
}

export function localFunction(english: string): string {
  return (getUiLang() === 'pt' && LOCAL_NAMES.get(english)) || english
}

/** Names of cells win over the two words that are no functions. */
export function englishFunction(name: string): string {
  return (getUiLang() === 'pt' && !argumentsOf(name) && ENGLISH_NAMES.get(name.toUpperCase())) || name
}

/** What cells show instead of the error values of files. */
export function errorNames(): Readonly<Record<string, string>> {
  return getUiLang() === 'pt' ? PORTUGUESE_ERRORS : {}
}

/** Files list truth values by their English words in any language. Other texts stay as they are. */
export function localTruth(text: string): string {
  return isTruth(text) ? localFunction(text) : text
}

/** Between the arguments of a function. */
export function argumentSign(decimal: string): string {
  return decimal === ',' ? ';' : ','
}

/** `text` begins with "=". Known functions and cells get their capitals, whatever else is written in English stays as it is. */
export function englishWriting(text: string, decimal: string): string {
  return englishPieces(text, decimal).reduce((written, { english }) => written + english, text.slice(0, 1))
}

/** Where a place in the English writing stands in `text`. */
export function placeAsWritten(text: string, decimal: string, place: number): number {
  let end = 1
  return englishPieces(text, decimal).find(({ english }) => (end += english.length) > place)?.from ?? text.length
}

/** An English formula, which begins with "=", as the user reads it. `englishWriting` leads back. */
export function localWriting(text: string, decimal: string): string {
  if (decimal !== ',') return text
  const pieces = piecesOf(text)
  const hasSigns = pieces.some(piece => !piece.isInArray && (piece.kind === 'separator' || localName(piece) !== piece.text))
  const written = pieces.map(piece => {
    if (piece.isInArray) return piece.text
    if (piece.kind === 'separator') return ';'
    // Without another sign of the language, a comma between brackets would part arguments.
    return piece.kind === 'number' && (hasSigns || !piece.isInBrackets) ? piece.text.replace('.', ',') : localName(piece)
  })
  return `=${written.join('')}`
}

function englishPieces(text: string, decimal: string): (Piece & { english: string })[] {
  const pieces = piecesOf(text)
  const isLocal = pieces.some(piece => !piece.isInArray && (piece.text === ';' || englishName(piece) !== piece.text))
  let lastComma = -Infinity
  return pieces.map((piece, index) => {
    const { kind, isInArray, isInBrackets } = piece
    if (kind === 'function' && isLocal && piece.text.toUpperCase() === AMBIGUOUS && isGivenTexts(pieces, index))
      return { ...piece, english: 'SUBSTITUTE' }
    if (kind === 'function' || kind === 'word') return { ...piece, english: inCapitals(englishName(piece)) }
    if (kind !== 'separator' || isInArray) return { ...piece, english: piece.text }
    // A comma between two figures is a decimal one where nothing tells that the formula is written in English. A number has one of them.
    const joinsDigits = [pieces[index - 1], pieces[index + 1]].every(beside => beside?.kind === 'number' && !beside.text.includes('.'))
    const isDecimal = piece.text === ',' && decimal === ',' && joinsDigits && index - lastComma > 2 && (isLocal || !isInBrackets)
    if (isDecimal) lastComma = index
    return { ...piece, english: isDecimal ? '.' : ',' }
  })
}

/** Whether the function at `index` has three arguments, or a text for the second. */
function isGivenTexts(pieces: readonly Piece[], index: number): boolean {
  const separators: number[] = []
  let depth = 0
  for (let at = index + 1; at < pieces.length; at++) {
    const { kind, text } = pieces[at]!
    if (kind === 'open') depth++
    else if (kind === 'close' && --depth === 0) break
    else if (depth === 1 && (text === ';' || text === ',')) separators.push(at)
  }
  return separators.length === 2 || pieces.slice((separators[0] ?? 0) + 1, separators[1]).some(({ text }) => text.startsWith('"'))
}

function piecesOf(text: string): Piece[] {
  const open: string[] = []
  return formulaTokens(text).map(token => {
    const piece = text.slice(token.from, token.to)
    if (token.kind === 'open') open.push(piece)
    if (token.kind === 'close') open.pop()
    return { ...token, text: piece, isInArray: open.at(-1) === '{', isInBrackets: open.length > 0 }
  })
}

function inCapitals(piece: string): string {
  return argumentsOf(piece) || /^\$?[a-z]{1,3}\$?\d+(?::\$?[a-z]{1,3}\$?\d+)?$/i.test(piece) ? piece.toUpperCase() : piece
}

function englishName({ kind, text }: Piece): string {
  const english = kind === 'function' || kind === 'word' ? englishFunction(text) : text
  return kind === 'function' || isTruth(english) ? english : kind === 'word' && getUiLang() === 'pt' ? withEnglishParts(text) : text
}

function withEnglishParts(text: string): string {
  return text.replaceAll(/(?<=\[)#[^\]]+(?=\])/g, part => PORTUGUESE_PARTS[part.toLowerCase()] ?? part)
}

function localName({ kind, text }: Piece): string {
  return kind === 'function' || (kind === 'word' && isTruth(text)) ? localFunction(text) : text
}

/** The two words that are values without brackets. */
function isTruth(word: string): boolean {
  return word === 'TRUE' || word === 'FALSE'
}
