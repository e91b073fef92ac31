// Formulas as people write them in their language: with the names of functions that they know, semicolons between arguments and a decimal
// comma. Files and the engine have the English writing, and so does the formula bar afterwards.

import { getUiLang } from '../../../common'
import { argumentsOf } from './functions'
import { formulaTokens } from './tokens'

/** In the Portuguese of Portugal; only names that other programs have too. */
const PORTUGUESE = `
  AND E AVERAGE MÉDIA AVERAGEIF MÉDIA.SE AVERAGEIFS MÉDIA.SE.S CEILING ARRED.EXCESSO CHAR CARÁT CHOOSE SELECIONAR CODE CÓDIGO
  COLUMN COL COLUMNS COLS CONCATENATE CONCATENAR COUNT CONTAR COUNTA CONTAR.VAL COUNTBLANK CONTAR.VAZIO COUNTIF CONTAR.SE
  COUNTIFS CONTAR.SE.S DATE DATA DATEVALUE DATA.VALOR DAY DIA DAYS DIAS DAYS360 DIAS360 EDATE DATAM EOMONTH FIMMÊS EVEN PAR
  EXACT EXATO FALSE FALSO FILTER FILTRAR FIND LOCALIZAR FLOOR ARRED.DEFEITO FV VF HLOOKUP PROCH HOUR HORA IF SE IFERROR SE.ERRO
  IFS SE.S INDEX ÍNDICE INDIRECT INDIRETO IPMT IPGTO IRR TIR ISBLANK É.CÉL.VAZIA ISERROR É.ERRO ISNUMBER É.NÚM ISTEXT É.TEXTO
  LARGE MAIOR LEFT ESQUERDA LEN NÚM.CARACT LOOKUP PROC LOWER MINÚSCULAS MATCH CORRESP MAX MÁXIMO MEDIAN MED MID SEG.TEXTO
  MIN MÍNIMO MINUTE MINUTO MOD RESTO MONTH MÊS MROUND MARRED NA NÃO.DISP NETWORKDAYS DIATRABALHOTOTAL NOT NÃO NOW AGORA NPV VAL
  ODD ÍMPAR OFFSET DESLOCAMENTO OR OU PMT PGTO POWER POTÊNCIA PPMT PPGTO PRODUCT PRODUTO PROPER INICIAL.MAIÚSCULA PV VA
  RAND ALEATÓRIO RANDBETWEEN ALEATÓRIOENTRE RATE TAXA REPLACE SUBSTITUIR REPT REPETIR RIGHT DIREITA ROUND ARRED
  ROUNDDOWN ARRED.PARA.BAIXO ROUNDUP ARRED.PARA.CIMA ROW LIN ROWS LINS SEARCH PROCURAR SECOND SEGUNDO SIGN SINAL SMALL MENOR
  SORT ORDENAR SQRT RAIZQ SUBSTITUTE SUBST SUM SOMA SUMIF SOMA.SE SUMIFS SOMA.SE.S SUMPRODUCT SOMARPRODUTO TEXT TEXTO
  TEXTJOIN UNIRTEXTO TIME TEMPO TODAY HOJE TRANSPOSE TRANSPOR TRIM COMPACTAR TRUE VERDADEIRO TRUNC TRUNCAR TYPE TIPO
  UNIQUE EXCLUSIVOS UPPER MAIÚSCULAS VALUE VALOR VLOOKUP PROCV WEEKDAY DIA.SEMANA WEEKNUM NÚMSEMANA WORKDAY DIATRABALHO
  XIRR XTIR XLOOKUP PROCX XNPV XVAL YEAR ANO YEARFRAC FRAÇÃOANO
`

const ENGLISH_NAMES = new Map(
  Array.from(PORTUGUESE.matchAll(/(\S+)\s+(\S+)/g), ([, english, local]): [string, string] => [local!, english!]),
)

/** The English names of functions whose local name begins so. */
export function localFunctionsBeginningWith(start: string): string[] {
  const wanted = start.toUpperCase()
  return getUiLang() === 'pt' ? [...ENGLISH_NAMES].filter(([name]) => name.startsWith(wanted)).map(([, english]) => english) : []
}

/** `text` begins with "=". Known functions and cells get their capitals, whatever else is written in English stays as it is. */
export function englishWriting(text: string, decimal: string): string {
  const isLocal = getUiLang() === 'pt'
  const tokens = formulaTokens(text)
  const hasSemicolons = tokens.some(({ kind, from }) => kind === 'separator' && text[from] === ';')
  const open: string[] = []
  let written = text.slice(0, tokens[0]?.from ?? text.length)
  for (const [index, { kind, from, to }] of tokens.entries()) {
    const piece = text.slice(from, to)
    if (kind === 'open') open.push(piece)
    if (kind === 'close') open.pop()
    const isInArray = open.at(-1) === '{'
    const joinsNumbers = tokens[index - 1]?.kind === 'number' && tokens[index + 1]?.kind === 'number'
    if (kind === 'separator' && !isInArray) {
      // A comma between two figures is a decimal one where it can be nothing else.
      const isDecimal = piece === ',' && decimal === ',' && joinsNumbers && (hasSemicolons || open.length === 0)
      written += isDecimal ? '.' : ','
    } else if (kind === 'function' || kind === 'word') written += inCapitals(isLocal ? englishName(piece, kind === 'function') : piece)
    else written += piece
  }
  return written
}

function inCapitals(piece: string): string {
  return argumentsOf(piece) || /^\$?[a-z]{1,3}\$?\d+(?::\$?[a-z]{1,3}\$?\d+)?$/i.test(piece) ? piece.toUpperCase() : piece
}

/** Names of cells win over the two words that are no functions. */
function englishName(piece: string, isFunction: boolean): string {
  const english = ENGLISH_NAMES.get(piece.toUpperCase())
  const isWord = english === 'TRUE' || english === 'FALSE'
  return english && (isFunction ? !argumentsOf(piece) : isWord) ? english : piece
}
