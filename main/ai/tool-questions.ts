// What the assistant does only when the user agrees: an instruction hidden in a document could make the model ask for it, so he decides each
// time.

import { basename } from 'node:path'
import { getUiLang } from '../../common'
import { SHARED_WORDS } from '../../common/texts'
import type { Dialogs, Page } from '../../runtime/types'
import { tAi } from './texts'

export class ToolQuestions {
  constructor(private readonly dialogs: Dialogs) {}

  mayAddToMatter(page: Page, path: string, matter: string): Promise<boolean> {
    const message = tAi('askAddToMatter', { name: basename(path), project: matter })
    return this.#ask(page, message, tAi('askAddToMatterDetail'), tAi('btnAddToMatter'))
  }

  mayCheckCompany(page: Page, taxId: string): Promise<boolean> {
    return this.#ask(page, tAi('askCheckCompany', { taxId }), tAi('askCheckCompanyDetail'), tAi('btnCheckCompany'))
  }

  mayMakePlaybook(page: Page, name: string): Promise<boolean> {
    return this.#ask(page, tAi('askMakePlaybook', { name }), tAi('askMakePlaybookDetail'), tAi('btnMakePlaybook'))
  }

  async #ask(page: Page, message: string, detail: string, agree: string): Promise<boolean> {
    const buttons = [agree, SHARED_WORDS[getUiLang()].cancel]
    return (
      (await this.dialogs.message(page.window, { type: 'question', message, detail, buttons, defaultButton: 1, cancelButton: 1 })) === 0
    )
  }
}
