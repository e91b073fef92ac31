// The deck is saved without being asked, when the user wants it so.

import type { SlidesDesk } from '../desk/desk'

/** After the last change. */
const REST_MS = 5_000

/** Answers what ends it. */
export function saveByItself({ api, editor, view, work }: SlidesDesk): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Whoever leaves the file to another program's changes is not asked again and again. */
  const save = async (): Promise<void> => {
    const isSaved = await work.save()
    if (!isSaved && work.state.failure === undefined) view.change({ savesItself: false })
  }
  const plan = (): void => {
    clearTimeout(timer)
    const { isUnsaved, path } = work.state
    if (view.snapshot.savesItself && isUnsaved && path !== null) timer = setTimeout(() => void save(), REST_MS)
  }
  const ends = [
    editor.store.watch(({ deck }) => deck, plan),
    view.watch(
      ({ savesItself }) => savesItself,
      savesItself => {
        api.reportAutosave(savesItself)
        plan()
      },
    ),
  ]
  return () => {
    clearTimeout(timer)
    for (const end of ends) end()
  }
}
