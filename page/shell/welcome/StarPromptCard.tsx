// Asks for a star on the program's source code, over the home screen and in nobody's way.

import { Star, X } from 'lucide-react'
import { useI18n } from '../strings'
import { Button, IconButton } from '../../ui'
import './star-prompt-card.css'

/** From then on the card names the number. */
const PERSONALIZED_MIN_OPENS = 5

/**
 * Does not hide itself: each of its buttons ends in `onClose`, and the caller removes the card.
 */
export function StarPromptCard({ docOpens, onClose }: { docOpens: number; onClose: () => void }) {
  const { t } = useI18n()
  // With 4 opened documents the title is the general one, with 5 it says the number.
  const title = docOpens >= PERSONALIZED_MIN_OPENS ? t('starPromptTitleN', { n: docOpens }) : t('starPromptTitle')
  // Closes without waiting for the answer to be stored; a failure there only reaches the log.
  const answer = (action: 'starred' | 'later'): void => {
    ruVadaze.starPromptAction(action).catch((error: unknown) => console.warn('The answer could not be stored.', error))
    onClose()
  }
  // Going to the repository already counts as "starred"; whether a star was given is not checked.
  const openRepository = (): void => {
    void ruVadaze.openGitHubRepo()
    answer('starred')
  }
  return (
    <div className="star-prompt" role="dialog" aria-label={title}>
      <header>
        <Star size={16} fill="currentColor" aria-hidden />
        <strong>{title}</strong>
        <IconButton icon={<X size={14} />} label={t('starPromptLater')} size="small" onClick={() => answer('later')} />
      </header>
      <p>{t('starPromptBody')}</p>
      <footer>
        <Button look="quiet" onClick={() => answer('starred')}>
          {t('starPromptDone')}
        </Button>
        <Button look="primary" onClick={openRepository}>
          <Star size={14} aria-hidden /> {t('starPromptGo')}
        </Button>
      </footer>
    </div>
  )
}
