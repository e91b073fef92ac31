// The shell page's own texts. What is said elsewhere too has its own name here, and is translated there.

import { joinTables, makeTables } from '../../../../common'
import { PAGE_WORDS, stringTables } from '../../../strings'
import type { BaseStrings } from './en'

const OWN = stringTables<keyof BaseStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

const SHARED = makeTables(lang => {
  const words = PAGE_WORDS[lang]
  const own = OWN[lang]
  return {
    secRecent: own.navRecent,
    secStarred: own.navStarred,
    colName: words.name,
    colModified: words.modified,
    colSize: words.size,
    setChange: words.change,
    ktSetSecDocuments: words.documents,
    ktDocAlign: words.alignment,
    ktDocSave: words.save,
    ktDocSaved: words.saved,
    ktAboutCopied: words.copied,
    onbBack: words.back,
  }
})

export const BASE_STRINGS = joinTables(OWN, SHARED)
export type BaseKey = keyof (typeof BASE_STRINGS)['en']
