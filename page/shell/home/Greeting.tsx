// The first line of the home screen: a greeting by the hour, and a question.

import type { Lang } from '../../../common'
import { useI18n } from '../strings'

const QUESTIONS = ['greetAsk1', 'greetAsk2', 'greetAsk3', 'greetAsk4', 'greetAsk5', 'greetAsk6'] as const
/**
 * For these the greeting ends with "。" and no space after it.
 */
const IDEOGRAPHIC: readonly Lang[] = ['zh', 'zh-TW', 'ja']

type Question = (typeof QUESTIONS)[number]

export function Greeting({ question }: { question: Question }) {
  const { t, lang } = useI18n()
  return (
    <h1 className="home-greeting">
      {t(greetingAt())}
      {IDEOGRAPHIC.includes(lang) ? '。' : '. '}
      {t(question)}
    </h1>
  )
}

/**
 * Draws anew at each call, so a caller who wants the question to stay has to keep the result.
 */
export function anyQuestion(): Question {
  return QUESTIONS[Math.floor(Math.random() * QUESTIONS.length)]!
}

/**
 * Takes hours from 0 to 23, local time by default: 5 gives evening, 6 morning, 12 afternoon, 18
 * evening.
 */
export function greetingAt(hour = new Date().getHours()): 'greetMorning' | 'greetAfternoon' | 'greetEvening' {
  if (hour < 6 || hour >= 18) return 'greetEvening'
  return hour < 12 ? 'greetMorning' : 'greetAfternoon'
}
