// The words of the editor's own menus in every language. What every program's menus say comes from the shell.

import { createI18n, getUiLang, joinTables, makeTables } from '../../../../common'
import { appMenuLabels } from '../../../shell'
import { wordsOf, type HostWords } from '../../../texts'

const TEXTS = wordsOf('docsMenu')

const SHARED = makeTables(lang => {
  const words = appMenuLabels(lang)
  return {
    menuSave: words.save,
    menuSaveAs: `${words.saveAs}…`,
    menuPageSetup: `${words.pageSetup}…`,
    menuEdit: words.edit,
    menuUndo: words.undo,
    menuRedo: words.redo,
    menuCut: words.cut,
    menuCopy: words.copy,
    menuPaste: words.paste,
    menuFindReplace: `${words.findAndReplace}…`,
    menuSelectAll: words.selectAll,
    menuView: words.view,
    menuZoomIn: words.zoomIn,
    menuZoomOut: words.zoomOut,
    menuPageWidth: words.pageWidth,
    menuWholePage: words.wholePage,
    menuInsertPageBreak: words.pageBreak,
    menuInsertEquation: `${words.equation}…`,
    menuComment: words.comment,
    menuFormat: words.format,
    menuBold: words.bold,
    menuItalic: words.italic,
    menuUnderline: words.underline,
    menuAlignLeft: words.alignLeft,
    menuAlignRight: words.alignRight,
    menuAlignJustify: words.justify,
    menuFont: `${words.font}…`,
    menuParagraph: `${words.paragraph}…`,
    menuWordCount: `${words.wordCount}…`,
    menuCompare: `${words.compareRevisions}…`,
    menuShortcuts: words.shortcuts,
  }
})

const translate = createI18n(joinTables(TEXTS, SHARED))

export function tMenu(key: keyof HostWords['docsMenu'] | keyof (typeof SHARED)['en']): string {
  return translate(getUiLang(), key)
}
