/*
 * Spreads the three service tables over all languages in `LANGS`.
 */
import { inServiceLanguages } from '../service-languages'
import { EN } from './en'
import { PT } from './pt'
import { RU } from './ru'

/**
 * The mark lets a bundler drop the call where the result is unused.
 */
export const SERVICE_STRINGS = /* @__PURE__ */ inServiceLanguages({ en: EN, ru: RU, pt: PT })

export type { ServiceKey } from './en'
