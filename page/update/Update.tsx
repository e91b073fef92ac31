// Offers a new version, and tells how far its download is. The box around it, with its title, is the window's.

import { ArrowRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { UpdateApi } from '../../bridge'
import type { UpdateState } from '../../main/update/channels'
import { BrandMark } from '../shell/BrandMark'
import { Button, Progress } from '../ui'
import './update.css'

/**
 * The first render draws `initial`; afterwards each state heard from `api.onState` replaces the
 * whole of it. The buttons only call `api` and set nothing here, so a new phase shows when it
 * comes back as a state.
 */
export function Update({ api, initial }: { api: UpdateApi; initial: UpdateState }) {
  const [state, setState] = useState(initial)
  const { phase, version, currentVersion, percent, lang, strings } = state
  // What `onState` returns is the effect's cleanup: React calls it on unmount, or before listening
  // to another `api`.
  useEffect(() => api.onState(setState), [api])
  useEffect(() => {
    // The outer `void` drops the result of `later`, so the listener gives nothing back, whichever
    // key it was.
    const closeByKey = ({ key }: KeyboardEvent): void => void (key === 'Escape' && api.later())
    window.addEventListener('keydown', closeByKey)
    return () => window.removeEventListener('keydown', closeByKey)
  }, [api])
  useEffect(() => {
    // The root element lies outside what React renders here, so its language is set by an effect,
    // again for each new `lang`.
    document.documentElement.lang = lang
  }, [lang])
  // "downloaded" counts as loading too: the bar stays in view beside the button that installs.
  const isLoading = phase === 'downloading' || phase === 'downloaded'
  // Two phases have a text of their own; for the rest the lookup gives undefined and
  // `strings.desc` stands in.
  const description = { error: strings.failed, manual: strings.manualDesc }[phase as string] ?? strings.desc
  // An error leads back to `api.download`, so a retry starts the same operation as the first
  // offer. Without an action the button is empty, disabled and hidden from screen readers.
  const action = {
    available: { label: strings.download, run: api.download },
    downloading: undefined,
    downloaded: { label: strings.install, run: api.install },
    error: { label: strings.retry, run: api.download },
    manual: { label: strings.openDownload, run: api.openDownload },
  }[phase]
  return (
    <main className="update">
      <BrandMark sizePx={64} />
      <h1>{strings.headline}</h1>
      <p className="update-versions">
        {currentVersion} <ArrowRight size={14} aria-hidden /> <strong>{version}</strong>
      </p>
      {isLoading ? (
        <div className="update-progress">
          <Progress label={strings.downloading} done={percent} total={100} />
          <p>
            {phase === 'downloading' && strings.downloading} <span>{Math.floor(percent)} %</span>
          </p>
        </div>
      ) : (
        <p className="update-text" role={phase === 'error' ? 'alert' : undefined} data-failed={phase === 'error' ? '' : undefined}>
          {description}
        </p>
      )}
      {/* Its room stays, so that the button below does not jump under the pointer. */}
      <Button look="primary" className="update-action" aria-hidden={!action} disabled={!action} onClick={() => void action?.run()}>
        {action?.label}
      </Button>
      <Button look="quiet" onClick={() => void api.later()}>
        {strings.later}
      </Button>
    </main>
  )
}
