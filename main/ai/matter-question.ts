import { basename } from 'node:path'
import { getUiLang } from '../../common'
import { SHARED_WORDS } from '../../common/texts'
import type { Dialogs, Page } from '../../runtime/types'
import { tAi } from './texts'

/** An instruction hidden in a document could make the model ask for it, so the user decides each time. */
export async function mayAddToMatter(dialogs: Dialogs, page: Page, path: string, matter: string): Promise<boolean> {
  const answer = await dialogs.message(page.window, {
    type: 'question',
    message: tAi('askAddToMatter', { name: basename(path), project: matter }),
    detail: tAi('askAddToMatterDetail'),
    buttons: [tAi('btnAddToMatter'), SHARED_WORDS[getUiLang()].cancel],
    defaultButton: 1,
    cancelButton: 1,
  })
  return answer === 0
}
