// Fonts that the program brings along. On Linux the browser takes them beside those of the system, for every page and for print, and
// reads only what a text needs; elsewhere it takes none.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** What the configuration of fonts is called, wherever the system keeps it. */
const SYSTEM_FILE = 'fonts.conf'
/** Beside the fonts: which families they stand in for. */
const STAND_INS = 'stand-ins.conf'

/** The environment that a browser finds them by. `folder` is the browser's own, where the way to them is written down. */
export function ownFonts(fonts: string, folder: string): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return {}
  const file = join(folder, 'own-fonts.conf')
  const ofSystem = process.env.FONTCONFIG_FILE || SYSTEM_FILE
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    writeFileSync(
      file,
      `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "urn:fontconfig:fonts.dtd">
<fontconfig>
  <include ignore_missing="yes">${inXml(ofSystem)}</include>
  <dir>${inXml(fonts)}</dir>
  <include ignore_missing="yes">${inXml(join(fonts, STAND_INS))}</include>
</fontconfig>
`,
    )
    return { FONTCONFIG_FILE: file }
  } catch (error) {
    // The browser itself says what is wrong with its folder.
    console.warn('the browser starts without the fonts of the program:', error)
    return {}
  }
}

function inXml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}
