// Puts a picture of the page into its documents, with its styles: it is seen while the page's scripts still load.

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'vite'
import { LANGS, type Lang } from '../common'
import { ROOT } from './prepare.mjs'

/** The page of `source` has a first-picture.tsx and is built in `folder` already. */
export async function drawFirstPictures(source: string, folder: string): Promise<void> {
  // Below the packages, so that what is loaded from here finds them.
  const place = mkdtempSync(join(ROOT, 'node_modules/.cache/first-pictures-'))
  try {
    await build({
      root: join(ROOT, source),
      configFile: false,
      logLevel: 'warn',
      publicDir: false,
      build: {
        ssr: 'first-picture.tsx',
        outDir: place,
        emptyOutDir: false,
        rolldownOptions: { output: { entryFileNames: 'first-picture.mjs' } },
      },
    })
    const { firstPicture } = (await import(pathToFileURL(join(place, 'first-picture.mjs')).href)) as {
      firstPicture: (lang: Lang) => string
    }
    for (const lang of LANGS) {
      const document = join(folder, `${lang}.html`)
      const drawn = readFileSync(document, 'utf8')
        .replace(
          /<link rel="stylesheet"[^>]* href="([^"]+)">/g,
          (_, path: string) => `<style>${readFileSync(join(folder, path), 'utf8')}</style>`,
        )
        .replace('<div id="root">', () => `<div id="root">${firstPicture(lang)}`)
      writeFileSync(document, drawn)
    }
  } finally {
    rmSync(place, { recursive: true, force: true })
  }
}
