// How far some long work is, and what came of it: a card over the foot of the page, which stands beside the work and not in its way.

import { X } from 'lucide-react'
import { useEffect } from 'react'
import { fileNameOf } from '../../../common'
import { useStrings } from '../../../page/strings'
import { Button, Dialog, IconButton, Progress } from '../../../page/ui'
import { KEEPS_KEYS, TAKES_KEYS, tellAboutKeys } from '../../../runtime/page-keys'
import { BAR } from '../frame/regions'
import { useStore } from '../store'
import { EDITOR_STRINGS } from '../strings'
import { forgetEnding, longTasks, showMade, stopTask } from './long-task'
import { useSteady } from './use-steady'
import './long-task.css'

const READING_MS = 10_000

/** Stands once in every editor's page. */
export function LongTaskCard() {
  // An ending goes before everything else, also while work is still running. The hooks stand above
  // the first return, since React needs the same ones at every draw.
  const { title, isRunning, isModal, files, ending } = useStore(longTasks, state => state)
  const isShown = useSteady(isRunning)
  if (files.length > 0 || ending !== undefined) return <Ending files={files} ending={ending} />
  if (!isShown) return null
  if (!isModal) {
    return (
      <section className="long-task" data-region={BAR} aria-label={title}>
        <div className="long-task-text">
          <strong>{title}</strong>
          <Done />
        </div>
        <StopButton size="small" />
      </section>
    )
  }
  return <ModalWork title={title} />
}

/**
 * A component of its own, so that the letters are listened for only as long as the dialog is
 * mounted.
 */
function ModalWork({ title }: { title: string }) {
  useKeptLetters()
  return (
    <Dialog title={title} onClose={stopTask} actions={<StopButton />}>
      <Done />
    </Dialog>
  )
}

/** The card comes while the user writes on. His letters are for the document, and wait until that may change again. */
function useKeptLetters(): void {
  useEffect(() => {
    // Makes the two messages a pair: the first letter tells KEEPS_KEYS once, and the cleanup tells
    // TAKES_KEYS only if that has happened.
    let isKeeping = false
    const onKey = ({ key, ctrlKey, metaKey }: KeyboardEvent): void => {
      // Lets through exactly one character that is no space: "R" passes, "Shift" and " " do not.
      // With the `u` flag a character made of two code units counts as one.
      if (isKeeping || ctrlKey || metaKey || !/^\S$/u.test(key)) return
      isKeeping = true
      tellAboutKeys(KEEPS_KEYS)
    }
    // In the capture phase on the window, the key is heard before handlers further down can stop
    // it. Removing the listener needs the same `true`.
    window.addEventListener('keydown', onKey, true)
    return () => {
      window.removeEventListener('keydown', onKey, true)
      if (isKeeping) tellAboutKeys(TAKES_KEYS)
    }
  }, [])
}

function StopButton({ size }: { size?: 'small' }) {
  const t = useStrings(EDITOR_STRINGS)
  return (
    <Button size={size} onClick={stopTask}>
      {t('stop')}
    </Button>
  )
}

function Done() {
  const t = useStrings(EDITOR_STRINGS)
  const { done, total } = useStore(longTasks, state => state)
  // Names the step in work, not those behind it: 1.5 of 4 gives floor(1.5) + 1 = 2. At 9 of 9 the
  // minimum keeps it from saying 10. A total of 0 means that the number of steps is not known yet.
  return (
    <>
      <p role="status">{total > 0 ? t('countOf', { current: Math.min(Math.floor(done) + 1, total), total }) : t('preparing')}</p>
      <Progress done={done} total={total} />
    </>
  )
}

function Ending({ files, ending }: { files: readonly string[]; ending: string | undefined }) {
  const t = useStrings(EDITOR_STRINGS)
  // Other files or another ending start the time afresh, and closing the card clears the timer, so
  // that it cannot take away a later ending.
  useEffect(() => {
    const timer = setTimeout(forgetEnding, READING_MS)
    return () => clearTimeout(timer)
  }, [files, ending])
  const [first] = files
  // From "/home/ana/Matter 7/Lease.pdf" the 9 characters of the name and the slash before them are
  // cut, and the last part of the rest is "Matter 7". Where that yields nothing, the whole path
  // stands in.
  const folder = first === undefined ? '' : fileNameOf(first.slice(0, -fileNameOf(first).length - 1)) || first
  // Without files these words name nothing, but then `ending` is set and is shown instead.
  const words = files.length > 1 ? t('filesMade', { folder }) : t('fileMade', { name: fileNameOf(first ?? ''), folder })
  return (
    <section className="long-task" data-region={BAR} aria-label={t('done')}>
      <p role="status" className="long-task-text">
        {ending ?? words}
      </p>
      {first !== undefined && (
        <Button size="small" onClick={showMade}>
          {t('showInFolder')}
        </Button>
      )}
      <IconButton size="small" icon={<X />} label={t('close')} onClick={forgetEnding} />
    </section>
  )
}
