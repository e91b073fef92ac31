// The East Asian language that the settings declare for the theme's fonts: it decides the font of an empty theme slot.

import type { ZipArchive } from '../../files/zip'
import { readAttr } from '../../office-graphics/markup'

export async function readThemeFontLangEa(zip: ZipArchive): Promise<string | undefined> {
  const settings = (await zip.text('word/settings.xml')) ?? ''
  for (const [tag] of settings.matchAll(/<w:themeFontLang\s[^<>]*>/g)) {
    const language = readAttr(tag, 'w:eastAsia')
    if (language) return language
  }
  return undefined
}
