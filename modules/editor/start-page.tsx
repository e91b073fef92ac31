// How every editor's page starts: in the user's language and theme, which then change at once with the program's.

import { useContext, useEffect, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import type { EditorPageApi } from '../../bridge'
import { LocaleContext, LocaleProvider, loadWords } from '../../page/strings'
import { MessageBox, applyBeforePress, applyTheme, installScreenTips } from '../../page/ui'
import { LongTaskCard } from './long-task/LongTaskCard'
import { followHost, type LongTaskApi } from './long-task/long-task'
import { PageBoundary } from './PageBoundary'

/** `render` is called once; the page's element with the id "root" receives what it gives. Answers what draws there from then on. */
export async function startEditorPage(
  api: EditorPageApi & LongTaskApi & { loadAgain: () => void },
  render: () => ReactNode,
): Promise<Root> {
  const [lang, theme] = await Promise.all([api.getLanguage(), api.getTheme()])
  // A page that was loaded again may find another language than its document was made for.
  await loadWords(lang)
  applyTheme(theme)
  api.onThemeChanged(applyTheme)
  installScreenTips(document)
  followHost(api)
  document.addEventListener('pointerdown', () => api.notifyChromePressed(), true)
  // Before any popover hears of the press, which closes it.
  window.addEventListener('pointerdown', applyBeforePress, true)
  window.addEventListener('paste', keepWithoutWords)
  const root = createRoot(document.getElementById('root')!)
  root.render(
    <LocaleProvider initial={lang}>
      <LanguageFollower api={api} />
      <PageBoundary loadAgain={() => api.loadAgain()}>{render()}</PageBoundary>
      <LongTaskCard />
      <MessageBox />
    </LocaleProvider>,
  )
  return root
}

/** A copied chart or picture has no words for a field, which the browser would then leave empty where all of it is selected. */
function keepWithoutWords(event: ClipboardEvent): void {
  const isField = event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement
  if (isField && event.clipboardData?.getData('text/plain') === '') event.preventDefault()
}

/** A change of language keeps the page's state: only its texts change. */
function LanguageFollower({ api }: { api: EditorPageApi }) {
  const { setLang } = useContext(LocaleContext)
  useEffect(() => api.onLanguageChanged(setLang), [api, setLang])
  return null
}
