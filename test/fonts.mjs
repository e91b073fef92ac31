// The fonts of a test run are its own: what the machine has installed would change where lines end.

import { chmodSync, copyFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { ROOT } from '../tools/prepare.mjs'

const CACHE = join(ROOT, 'node_modules/.cache/test-fonts')
const SYSTEM_FONTS = join(ROOT, 'node_modules/dejavu-fonts-ttf/ttf')

/** `usual`: those of a plain system, and the free ones that office programs bring along. `bare`: a single one. */
const FOLDERS = {
  usual: [SYSTEM_FONTS, join(ROOT, 'resources/fonts')],
  bare: [join(CACHE, 'bare')],
}

/** What a system answers for families that it does not have; for all others it is DejaVu Sans. */
const STAND_INS = {
  serif: 'DejaVu Serif',
  monospace: 'DejaVu Sans Mono',
  Arial: 'Liberation Sans',
  Helvetica: 'Liberation Sans',
  'Times New Roman': 'Liberation Serif',
  Times: 'Liberation Serif',
  'Courier New': 'Liberation Mono',
  Courier: 'Liberation Mono',
  Calibri: 'Carlito',
  Cambria: 'Caladea',
}

/** The environment in which browser, program and Node's canvas find these fonts alone, "usual" or "bare". */
export function withFonts(fonts) {
  return { FONTCONFIG_FILE: settingsOf(fonts), DOVETRAIL_FONTS: FOLDERS[fonts].join(delimiter), DISABLE_SYSTEM_FONTS_LOAD: '1' }
}

export function setup() {
  const [bare] = FOLDERS.bare
  mkdirSync(bare, { recursive: true })
  copyFileSync(join(SYSTEM_FONTS, 'DejaVuSans.ttf'), join(bare, 'DejaVuSans.ttf'))
  // Some programs run as another user.
  mkdirSync(join(CACHE, 'fontconfig'), { recursive: true })
  chmodSync(join(CACHE, 'fontconfig'), 0o1777)
  for (const [fonts, folders] of Object.entries(FOLDERS)) writeFileSync(settingsOf(fonts), fontSettings(folders))
}

function settingsOf(fonts) {
  return join(CACHE, `${fonts}.conf`)
}

function fontSettings(folders) {
  const aliases = Object.entries(STAND_INS).map(
    ([family, standIn]) => `<alias binding="same"><family>${family}</family><accept><family>${standIn}</family></accept></alias>`,
  )
  return `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "urn:fontconfig:fonts.dtd">
<fontconfig>
${folders.map(folder => `<dir>${inXml(folder)}</dir>`).join('\n')}
<cachedir>${inXml(join(CACHE, 'fontconfig'))}</cachedir>
${aliases.join('\n')}
<match target="pattern"><edit name="family" mode="append_last"><string>DejaVu Sans</string></edit></match>
</fontconfig>
`
}

function inXml(text) {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}
