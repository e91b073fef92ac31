// Greets a user who has not seen it yet: four slides about the program.

import { Lock, type LucideIcon } from 'lucide-react'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { useI18n } from '../strings'
import { Button, ModalBox } from '../../ui'
import { BrandMark } from '../BrandMark'
import { SLIDES, type Slide } from './slides'
import './onboarding.css'

/**
 * Shared by the icons and the program's mark, so that all slides begin with a picture of one size.
 */
const ART_PX = 60
const LAST = SLIDES.length - 1

/**
 * Shows one slide at a time and calls `onDone` for each way out: "Skip", closing the box, or going
 * on from the last slide. Whether the greeting is shown again is up to the caller.
 */
export function Onboarding({ onDone }: { onDone: () => void }) {
  const { t } = useI18n()
  const [index, setIndex] = useState(0)
  // Can take the focus itself through its `tabIndex` of -1, so the keys work before any button is
  // chosen.
  const card = useRef<HTMLDivElement>(null)

  // Shared by the button and the keys, so ArrowRight on the last slide also finishes.
  const next = (): void => {
    if (index === LAST) onDone()
    else setIndex(index + 1)
  }
  /** Keys do not leave the dialog. */
  const keyPressed = (event: KeyboardEvent): void => {
    // Enter on a button already clicks it. Counted here too, it would go on by two slides from
    // "Next", or go on while "Back" goes back.
    const isOnButton = event.target instanceof HTMLButtonElement
    if (event.key === 'ArrowRight' || (event.key === 'Enter' && !isOnButton)) next()
    else if (event.key === 'ArrowLeft') setIndex(Math.max(0, index - 1))
  }
  useEffect(() => {
    // "Back" has gone from under the focus.
    if (!card.current?.contains(document.activeElement)) card.current?.focus()
  }, [index])

  // All slides are in the page at once and `data-current` marks the one in front. The box takes
  // its label from that slide, so the label changes with it.
  return (
    <ModalBox label={t(SLIDES[index]!.title)} className="onboarding" initialFocus={card} onClose={onDone}>
      <div ref={card} className="onboarding-card" tabIndex={-1} onKeyDown={keyPressed}>
        <div className="onboarding-slides">
          {SLIDES.map((slide, at) => (
            <SlideView key={slide.title} slide={slide} isCurrent={at === index} />
          ))}
        </div>
        <footer>
          <div className="onboarding-dots">
            {SLIDES.map((slide, at) => (
              <button
                key={slide.title}
                type="button"
                aria-label={t('onbStepAria', { n: at + 1, total: SLIDES.length })}
                aria-current={at === index ? 'step' : undefined}
                onClick={() => setIndex(at)}
              />
            ))}
          </div>
          <Button look="quiet" onClick={onDone}>
            {t('onbSkip')}
          </Button>
          {/* Its room stays, so that "Skip" does not move under the pointer. */}
          <Button className="onboarding-back" hidden={index === 0} onClick={() => setIndex(index - 1)}>
            {t('onbBack')}
          </Button>
          <Button look="primary" onClick={next}>
            {t(index === LAST ? 'onbStart' : 'onbNext')}
          </Button>
        </footer>
      </div>
    </ModalBox>
  )
}

/**
 * `inert` keeps the slides that are not current from focus and from screen readers, though they
 * are in the page.
 */
function SlideView({ slide, isCurrent }: { slide: Slide; isCurrent: boolean }) {
  const { t } = useI18n()
  // `Art` needs its capital letter, else JSX would take it for an HTML element. With no features
  // and no notice the list is left out entirely.
  const { art: Art, title, subtitle, body, features = [], hasTrustNotice } = slide
  return (
    <section className="onboarding-slide" data-current={isCurrent ? '' : undefined} inert={!isCurrent}>
      {Art ? <Art className="onboarding-art" size={ART_PX} strokeWidth={1.6} aria-hidden /> : <BrandMark sizePx={ART_PX} />}
      <h2>{t(title)}</h2>
      <p>{t(subtitle)}</p>
      {body && <p className="onboarding-body">{t(body)}</p>}
      {(features.length > 0 || hasTrustNotice) && (
        <ul>
          {features.map(feature => (
            <Point key={feature.title} icon={feature.icon} title={t(feature.title)} description={t(feature.description)} />
          ))}
          {hasTrustNotice && <Point icon={Lock} title={t('ktOnbTrustTitle')} description={t('ktOnbTrustDesc')} />}
        </ul>
      )}
    </section>
  )
}

/**
 * Takes finished texts, not keys: the caller has translated them.
 */
function Point({ icon: Icon, title, description }: { icon: LucideIcon; title: string; description: string }) {
  return (
    <li>
      <span className="onboarding-tile">
        <Icon size={16} aria-hidden />
      </span>
      <div>
        <strong>{title}</strong>
        <p>{description}</p>
      </div>
    </li>
  )
}
