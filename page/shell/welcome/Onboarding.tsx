// Greets a user who has not seen it yet: four slides about the program. However it is finished, it goes only once that is stored.

import { Lock, type LucideIcon } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '../strings'
import { Button, ModalBox } from '../../ui'
import { BrandMark } from '../BrandMark'
import { SLIDES, type Slide } from './slides'
import './onboarding.css'

const ART_PX = 60
const LAST = SLIDES.length - 1

/** `onDone` answers whether it was stored that the user has seen this. */
export function Onboarding({ onDone }: { onDone: () => Promise<boolean> }) {
  const { t } = useI18n()
  const [index, setIndex] = useState(0)
  const [isSubmitting, setIsSubmitting] = useState(false)
  const card = useRef<HTMLDivElement>(null)

  const finish = async (): Promise<void> => {
    if (isSubmitting) return
    setIsSubmitting(true)
    await onDone()
    setIsSubmitting(false)
  }
  const next = (): void => {
    if (index === LAST) void finish()
    else setIndex(index + 1)
  }
  const keyPressed = useEffectEvent((event: KeyboardEvent) => {
    const isOnButton = event.target instanceof HTMLButtonElement
    if (event.key === 'ArrowRight' || (event.key === 'Enter' && !isOnButton)) next()
    else if (event.key === 'ArrowLeft') setIndex(Math.max(0, index - 1))
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent): void => keyPressed(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [])
  useEffect(() => {
    // "Back" has gone from under the focus.
    if (!card.current?.contains(document.activeElement)) card.current?.focus()
  }, [index])

  return (
    <ModalBox label={t(SLIDES[index]!.title)} className="onboarding" initialFocus={card} onClose={() => void finish()}>
      <div ref={card} className="onboarding-card" tabIndex={-1}>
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
          <Button look="quiet" disabled={isSubmitting} onClick={() => void finish()}>
            {t('onbSkip')}
          </Button>
          {/* Its room stays, so that "Skip" does not move under the pointer. */}
          <Button className="onboarding-back" disabled={isSubmitting} hidden={index === 0} onClick={() => setIndex(index - 1)}>
            {t('onbBack')}
          </Button>
          <Button look="primary" disabled={isSubmitting} onClick={next}>
            {t(index === LAST ? 'onbStart' : 'onbNext')}
          </Button>
        </footer>
      </div>
    </ModalBox>
  )
}

function SlideView({ slide, isCurrent }: { slide: Slide; isCurrent: boolean }) {
  const { t } = useI18n()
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
