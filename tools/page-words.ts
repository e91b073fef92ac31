// Takes the words out of a page's scripts, which would load every language. The page gets a document for each language instead, with
// the words of that language in it (`page/strings/words.ts` reads them).

import { existsSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Plugin } from 'vite'
import { LANGS, directionOf, htmlLang, type Lang } from '../common'
import { ROOT } from './prepare.mjs'

/** As every table of words asks for its files. */
const LANGUAGE_FILES = /import\.meta\.glob\('([./\w]+)\/\{\?\?,\?\?-\?\?\}\.ts', \{ eager: true, import: 'WORDS' \}\)/

export function wordsInDocuments(): Plugin {
  const folders = new Set<string>()
  return {
    name: 'words-in-documents',
    enforce: 'pre',
    transform: {
      filter: { code: LANGUAGE_FILES },
      handler(code, id) {
        return code.replace(LANGUAGE_FILES, (_, place: string) => {
          const folder = relative(ROOT, join(dirname(id), place))
          folders.add(folder)
          return JSON.stringify(folder)
        })
      },
    },
    generateBundle: {
      order: 'post',
      async handler(_, files) {
        const page = files['index.html']
        if (folders.size === 0 || page?.type !== 'asset') return
        for (const lang of LANGS) {
          const words = `<script type="application/json" id="words" lang="${lang}">${await wordsIn(folders, lang)}</script>`
          const source = String(page.source)
            .replace('<html lang="en">', `<html lang="${htmlLang(lang)}" dir="${directionOf(lang)}">`)
            .replace('</body>', () => `  ${words}\n  </body>`)
          this.emitFile({ type: 'asset', fileName: `${lang}.html`, source })
        }
      },
    },
  }
}

/** By folder. */
async function wordsIn(folders: Iterable<string>, lang: Lang): Promise<string> {
  const words: Record<string, unknown> = {}
  for (const folder of folders) {
    const own = join(ROOT, folder, `${lang}.ts`)
    const file = existsSync(own) ? own : join(ROOT, folder, 'en.ts')
    words[folder] = ((await import(pathToFileURL(file).href)) as { WORDS: unknown }).WORDS
  }
  return JSON.stringify(words).replaceAll('<', '\\u003c')
}
