// The language of the page: one provider at its root, read by every component through `useStrings` or `useI18n`.

import { DirectionProvider } from '@base-ui/react/direction-provider'
import { createContext, useCallback, useContext, useLayoutEffect, useMemo, useRef, useState, type ReactNode } from 'react'
import {
  brandProductName,
  createI18n,
  directionOf,
  getUiLang,
  htmlLang,
  setUiLang,
  type Lang,
  type StringTables,
  type TextParams,
  type Translator,
} from '../../common'
import { loadWords } from './words'

export interface Locale {
  lang: Lang
  /** Every text of the page changes at once, when the words are there. Nothing is stored. */
  setLang: (lang: Lang) => Promise<void>
}

export const LocaleContext = createContext<Locale>({ lang: 'zh', setLang: async () => undefined })

export interface LocaleProviderProps {
  initial: Lang
  children: ReactNode
}

export function LocaleProvider({ initial, children }: LocaleProviderProps) {
  const [lang, showLang] = useState(initial)
  const direction = directionOf(lang)
  useLayoutEffect(() => speak(lang), [lang])
  const wanted = useRef(initial)
  const setLang = useCallback(async (next: Lang) => {
    wanted.current = next
    await loadWords(next)
    // The words of an earlier choice may come later.
    if (wanted.current !== next) return
    // Before anything is drawn: numbers and dates are written as the document's language has them.
    speak(next)
    showLang(next)
  }, [])
  const locale = useMemo(() => ({ lang, setLang }), [lang, setLang])
  return (
    <LocaleContext value={locale}>
      <DirectionProvider direction={direction}>{children}</DirectionProvider>
    </LocaleContext>
  )
}

function speak(lang: Lang): void {
  setUiLang(lang)
  document.title = brandProductName(lang)
  document.documentElement.lang = htmlLang(lang)
  document.documentElement.dir = directionOf(lang)
}

export type Texts<Key extends string> = (key: Key, params?: TextParams) => string

/** The texts of one feature's tables in the page's language. */
export function useStrings<Key extends string>(tables: StringTables<Key>): Texts<Key> {
  const { lang } = useContext(LocaleContext)
  return useMemo(() => {
    const translate = translatorOf(tables)
    return (key, params) => translate(lang, key, params)
  }, [tables, lang])
}

/** The same outside of components, in the language that the page has by then. */
export function textsOf<Key extends string>(tables: StringTables<Key>): Texts<Key> {
  return (key, params) => translatorOf(tables)(getUiLang(), key, params)
}

const translators = new WeakMap<object, unknown>()

function translatorOf<Key extends string>(tables: StringTables<Key>): Translator<Key> {
  const known = translators.get(tables) as Translator<Key> | undefined
  const translator = known ?? createI18n(tables)
  translators.set(tables, translator)
  return translator
}
