// The words of the shell's menus, dialogs and messages in every language.

import { createI18n, joinTables, makeTables } from '../../../common'
import type { SharedWord } from '../../../common/texts'
import { wordsOf, type HostWords } from '../../texts'
import { appMenuLabels, type MenuLabels } from './menu-labels'
import { RUNTIME_TEXTS, type RuntimeTextKey } from './runtime-texts'

export type ShellTextKey = SharedWord | keyof MenuLabels | keyof (typeof MENU_ITEMS)['en'] | keyof HostWords['shell'] | RuntimeTextKey

const MENU_ITEMS = makeTables(lang => {
  const { open, exportPdf, print, close } = appMenuLabels(lang)
  return { menuOpen: `${open}…`, menuExportPdf: `${exportPdf}…`, menuPrint: `${print}…`, menuClose: close }
})

const TEXTS = wordsOf('shell')

export const tMain = createI18n(joinTables(makeTables(appMenuLabels), MENU_ITEMS, RUNTIME_TEXTS, TEXTS))
