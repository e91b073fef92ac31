// Binary workbooks say which letters their bytes stand for. The library knows that only with tables of its own, which it has to be given:
// without them quotation marks vanish, and every Cyrillic or Greek text is another one.

import { read, set_cptable } from '@e965/xlsx'
import * as letters from '@e965/xlsx/dist/cpexcel.full.mjs'

set_cptable(letters)

export const readOldWorkbook = read
