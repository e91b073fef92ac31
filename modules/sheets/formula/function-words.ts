// What functions do, in a few words, for the list in which they are chosen. Those that are missing are known to whoever needs them.

import { getUiLang } from '../../../common'

/** Name, English, Portuguese. */
const WORDS = `
ABS|The number without its sign|O número sem o sinal
ADDRESS|The address of a cell, as a text|O endereço de uma célula, em texto
AND|Whether all conditions hold|Se todas as condições se verificam
AVERAGE|The mean of the numbers|A média dos números
AVERAGEA|The mean; texts count as zero|A média; os textos contam como zero
AVERAGEIF|The mean of the cells that meet a condition|A média das células que cumprem uma condição
AVERAGEIFS|The mean of the cells that meet all conditions|A média das células que cumprem todas as condições
CEILING|Rounds up to a multiple|Arredonda para cima até um múltiplo
CEILING.MATH|Rounds up to a multiple|Arredonda para cima até um múltiplo
CELL|The place, format or content of a cell|A posição, o formato ou o conteúdo de uma célula
CHAR|The character with this number|O carácter com este número
CHOOSE|The value at this place of a list|O valor nesta posição de uma lista
CHOOSECOLS|Only these columns of a range|Só estas colunas de um intervalo
CHOOSEROWS|Only these rows of a range|Só estas linhas de um intervalo
CLEAN|The text without characters that cannot be printed|O texto sem caracteres que não se imprimem
CODE|The number of the first character|O número do primeiro carácter
COLUMN|The number of the column|O número da coluna
COLUMNS|How many columns a range has|Quantas colunas tem um intervalo
COMBIN|In how many ways so many can be chosen|De quantas formas se podem escolher tantos
CONCAT|Joins texts and ranges|Junta textos e intervalos
CONCATENATE|Joins texts|Junta textos
CONVERT|A measure in another unit|Uma medida noutra unidade
CORREL|How closely two series go together, from -1 to 1|O grau de relação entre duas séries, de -1 a 1
COUNT|How many cells hold numbers|Quantas células têm números
COUNTA|How many cells are filled|Quantas células estão preenchidas
COUNTBLANK|How many cells are empty|Quantas células estão vazias
COUNTIF|How many cells meet a condition|Quantas células cumprem uma condição
COUNTIFS|How many cells meet all conditions|Quantas células cumprem todas as condições
CUMIPMT|The interest paid between two periods|Os juros pagos entre dois períodos
CUMPRINC|The capital paid back between two periods|O capital amortizado entre dois períodos
DATE|The date of this year, month and day|A data deste ano, mês e dia
DATEDIF|The years, months or days between two dates|Os anos, meses ou dias entre duas datas
DATEVALUE|The date that a text tells|A data que um texto indica
DAY|The day of the month|O dia do mês
DAYS|The days between two dates|Os dias entre duas datas
DAYS360|The days between two dates in a year of 360|Os dias entre duas datas num ano de 360
DB|Declining depreciation at a fixed rate|Amortização decrescente a taxa fixa
DDB|Declining depreciation at double the rate|Amortização decrescente a taxa dupla
DOLLAR|The amount as a text with a currency|O valor em texto, com a moeda
DSUM|The sum of the records that meet conditions|A soma dos registos que cumprem condições
DROP|The range without its first or last rows|O intervalo sem as primeiras ou últimas linhas
EDATE|The date so many months later|A data tantos meses depois
EFFECT|The effective yearly rate|A taxa anual efetiva
EOMONTH|The last day of a month, so many months later|O último dia do mês, tantos meses depois
EVEN|Rounds up to an even number|Arredonda para cima até um número par
EXACT|Whether two texts are the same, capitals too|Se dois textos são iguais, também nas maiúsculas
EXP|e to the power of the number|e elevado ao número
FILTER|The rows that meet a condition|As linhas que cumprem uma condição
FIND|Where a text begins in another, with capitals|Onde um texto começa noutro, com maiúsculas
FIXED|The number as a text with so many decimals|O número em texto com tantas casas decimais
FLOOR|Rounds down to a multiple|Arredonda para baixo até um múltiplo
FLOOR.MATH|Rounds down to a multiple|Arredonda para baixo até um múltiplo
FORECAST.LINEAR|The value on the line through known points|O valor na reta que passa por pontos conhecidos
FORMULATEXT|The formula of a cell, as a text|A fórmula de uma célula, em texto
FREQUENCY|How many values fall into each class|Quantos valores caem em cada classe
FV|What an investment is worth at its end|Quanto vale um investimento no fim
GCD|The greatest common divisor|O máximo divisor comum
HLOOKUP|Finds a value in the first row, and answers from another|Procura um valor na primeira linha e responde a partir de outra
HOUR|The hour of a time|A hora de um momento
HSTACK|Puts ranges side by side|Coloca intervalos lado a lado
HYPERLINK|A link with a text of its own|Uma ligação com um texto próprio
IF|One value when a condition holds, another when not|Um valor se a condição se verifica, outro se não
IFERROR|Another value in place of an error|Outro valor em vez de um erro
IFNA|Another value where nothing was found|Outro valor quando nada foi encontrado
IFS|The value of the first condition that holds|O valor da primeira condição que se verifica
INDEX|The value at this row and column of a range|O valor nesta linha e coluna de um intervalo
INDIRECT|The cells whose address a text tells|As células cujo endereço um texto indica
INT|Rounds down to a whole number|Arredonda para baixo até um inteiro
INTRATE|The interest rate of a paper held to its end|A taxa de juro de um título mantido até ao fim
IPMT|The interest in one payment of a loan|Os juros numa prestação de um empréstimo
IRR|The rate at which regular payments break even|A taxa a que pagamentos regulares se equilibram
ISBLANK|Whether the cell is empty|Se a célula está vazia
ISERROR|Whether the value is an error|Se o valor é um erro
ISEVEN|Whether the number is even|Se o número é par
ISFORMULA|Whether the cell has a formula|Se a célula tem uma fórmula
ISNA|Whether the value is #N/A|Se o valor é #N/D
ISNUMBER|Whether the value is a number|Se o valor é um número
ISODD|Whether the number is odd|Se o número é ímpar
ISOWEEKNUM|The week of the year as counted in Europe|A semana do ano, como se conta na Europa
ISTEXT|Whether the value is a text|Se o valor é um texto
LAMBDA|A function of your own|Uma função própria
LARGE|The largest value, the second largest and so on|O maior valor, o segundo maior e assim por diante
LCM|The least common multiple|O mínimo múltiplo comum
LEFT|The first characters of a text|Os primeiros caracteres de um texto
LEN|How many characters a text has|Quantos caracteres tem um texto
LET|Gives names to values within a formula|Dá nomes a valores dentro de uma fórmula
LN|The natural logarithm|O logaritmo natural
LOG|The logarithm to any base|O logaritmo em qualquer base
LOG10|The logarithm to base 10|O logaritmo de base 10
LOOKUP|Finds a value in a sorted list, and answers from another|Procura um valor numa lista ordenada e responde a partir de outra
LOWER|The text in small letters|O texto em minúsculas
MATCH|At which place of a list a value stands|Em que posição de uma lista está um valor
MAX|The largest number|O maior número
MAXIFS|The largest number that meets all conditions|O maior número que cumpre todas as condições
MEDIAN|The number in the middle|O número do meio
MID|Some characters out of a text|Alguns caracteres do meio de um texto
MIN|The smallest number|O menor número
MINIFS|The smallest number that meets all conditions|O menor número que cumpre todas as condições
MINUTE|The minute of a time|O minuto de um momento
MOD|What is left after a division|O resto de uma divisão
MODE.SNGL|The most frequent number|O número mais frequente
MONTH|The month of a date, from 1 to 12|O mês de uma data, de 1 a 12
MROUND|Rounds to the nearest multiple|Arredonda ao múltiplo mais próximo
N|The value as a number|O valor como número
NA|The error for what is not available|O erro para o que não está disponível
NETWORKDAYS|The working days between two dates|Os dias úteis entre duas datas
NETWORKDAYS.INTL|The working days, with weekends of your own|Os dias úteis, com fins de semana próprios
NOMINAL|The nominal yearly rate|A taxa anual nominal
NOT|The opposite of a condition|O contrário de uma condição
NOW|The date and time now|A data e a hora atuais
NPER|How many payments a loan takes|Quantas prestações tem um empréstimo
NPV|What regular payments are worth today|Quanto valem hoje pagamentos regulares
NUMBERVALUE|The number that a text tells, with these separators|O número que um texto indica, com estes separadores
ODD|Rounds up to an odd number|Arredonda para cima até um número ímpar
OFFSET|Cells so many rows and columns away|Células a tantas linhas e colunas de distância
OR|Whether one of the conditions holds|Se uma das condições se verifica
PERCENTILE.INC|The value below which so many percent lie|O valor abaixo do qual está tal percentagem
PI|The number pi|O número pi
PMT|The regular payment of a loan|A prestação de um empréstimo
POWER|The number to a power|O número elevado a uma potência
PPMT|The capital in one payment of a loan|O capital numa prestação de um empréstimo
PRODUCT|Multiplies all numbers|Multiplica todos os números
PROPER|Each word with a capital letter|Cada palavra com maiúscula inicial
PV|What later payments are worth today|Quanto valem hoje pagamentos futuros
QUARTILE.INC|The value below which a quarter, half and so on lie|O valor abaixo do qual está um quarto, metade, etc.
QUOTIENT|The whole part of a division|A parte inteira de uma divisão
RAND|A random number from 0 to 1|Um número aleatório de 0 a 1
RANDBETWEEN|A random whole number between two|Um inteiro aleatório entre dois
RANK.EQ|The place of a number among others|O lugar de um número entre outros
RATE|The interest rate of a loan, for each period|A taxa de juro de um empréstimo, por período
REPLACE|Puts a text in the place of some characters|Põe um texto no lugar de alguns caracteres
REPT|The text so many times|O texto repetido tantas vezes
RIGHT|The last characters of a text|Os últimos caracteres de um texto
ROMAN|The number in Roman figures|O número em numeração romana
ROUND|Rounds to so many decimals|Arredonda a tantas casas decimais
ROUNDDOWN|Rounds towards zero|Arredonda em direção a zero
ROUNDUP|Rounds away from zero|Arredonda afastando-se de zero
ROW|The number of the row|O número da linha
ROWS|How many rows a range has|Quantas linhas tem um intervalo
SEARCH|Where a text begins in another, without capitals|Onde um texto começa noutro, sem distinguir maiúsculas
SECOND|The second of a time|O segundo de um momento
SEQUENCE|Numbers that follow each other|Números consecutivos
SIGN|1, 0 or -1 for the sign of the number|1, 0 ou -1, conforme o sinal do número
SLN|Depreciation in equal parts|Amortização em partes iguais
SMALL|The smallest value, the second smallest and so on|O menor valor, o segundo menor e assim por diante
SORT|The rows in order|As linhas por ordem
SORTBY|The rows in the order of another range|As linhas pela ordem de outro intervalo
SQRT|The square root|A raiz quadrada
STDEV.P|The standard deviation of everything|O desvio-padrão de toda a população
STDEV.S|The standard deviation of a sample|O desvio-padrão de uma amostra
SUBSTITUTE|Puts one text in the place of another|Põe um texto no lugar de outro
SUBTOTAL|Sum, mean or count of the rows that are shown|Soma, média ou contagem das linhas visíveis
SUM|Adds all numbers|Soma todos os números
SUMIF|The sum of the cells that meet a condition|A soma das células que cumprem uma condição
SUMIFS|The sum of the cells that meet all conditions|A soma das células que cumprem todas as condições
SUMPRODUCT|Multiplies ranges cell by cell, and adds up|Multiplica intervalos célula a célula e soma
SWITCH|The value that belongs to the first match|O valor que corresponde à primeira coincidência
SYD|Depreciation that falls from year to year|Amortização que desce de ano para ano
TAKE|The first or last rows of a range|As primeiras ou últimas linhas de um intervalo
TEXT|The value as a text, in a number format|O valor em texto, com um formato de número
TEXTAFTER|What follows a mark in a text|O que vem depois de uma marca num texto
TEXTBEFORE|What precedes a mark in a text|O que vem antes de uma marca num texto
TEXTJOIN|Joins texts with something between them|Junta textos com algo entre eles
TEXTSPLIT|Parts a text at a mark|Separa um texto numa marca
TIME|The time of this hour, minute and second|O momento desta hora, minuto e segundo
TIMEVALUE|The time that a text tells|A hora que um texto indica
TODAY|The date today|A data de hoje
TRANSPOSE|Rows become columns|As linhas passam a colunas
TRIM|The text without blanks that are too many|O texto sem espaços a mais
TRUNC|The number without its decimals|O número sem as casas decimais
UNIQUE|Each value once|Cada valor uma só vez
UPPER|The text in capital letters|O texto em maiúsculas
VALUE|The number that a text tells|O número que um texto indica
VAR.S|The variance of a sample|A variância de uma amostra
VLOOKUP|Finds a value in the first column, and answers from another|Procura um valor na primeira coluna e responde a partir de outra
VSTACK|Puts ranges below each other|Coloca intervalos uns por baixo dos outros
WEEKDAY|The day of the week, as a number|O dia da semana, em número
WEEKNUM|The week of the year|A semana do ano
WORKDAY|The date so many working days later|A data tantos dias úteis depois
WORKDAY.INTL|The same, with weekends of your own|O mesmo, com fins de semana próprios
XIRR|The rate at which dated payments break even|A taxa a que pagamentos datados se equilibram
XLOOKUP|Finds a value in one range, and answers from another|Procura um valor num intervalo e responde a partir de outro
XMATCH|At which place of a range a value stands|Em que posição de um intervalo está um valor
XNPV|What dated payments are worth today|Quanto valem hoje pagamentos datados
XOR|Whether an odd number of conditions holds|Se um número ímpar de condições se verifica
YEAR|The year of a date|O ano de uma data
YEARFRAC|The part of a year between two dates|A fração de ano entre duas datas
`

/**
 * Built once, when the module loads. Trimming takes away the line breaks after the opening and
 * before the closing backtick, which would otherwise make entries with an empty name. Each line
 * becomes one entry, so a text must stay on its line, and if a name stood on two lines, the later
 * one would win. Names are kept exactly as written: a blank in front of one would become part of
 * its key, and the lookup would miss it.
 */
const BY_NAME = new Map(
  WORDS.trim()
    .split('\n')
    .map(line => {
      // The order of the three parts is fixed, and the sign between them must not occur in a text:
      // what follows a third one is dropped silently. "PI|The number pi|O número pi" gives PI and
      // its two texts. The empty default is there for the type checker, since split returns at
      // least one part. If a line lacks its last part, pt is undefined, and so is the answer for
      // that language.
      const [name = '', en, pt] = line.split('|')
      // The keys en and pt are the codes of the languages themselves, so the lookup below can use
      // the code as the key. Another language needs its column in the list, its key here and its
      // place in the check of wordsOfFunction.
      return [name, { en, pt }]
    }),
)

/** Undefined where there are no words in the user's language. */
export function wordsOfFunction(name: string): string | undefined {
  // Read on each call and not once for the module, so that the words follow when the user changes
  // the language.
  const lang = getUiLang()
  return lang === 'en' || lang === 'pt' ? BY_NAME.get(name)?.[lang] : undefined
}
