// The provider "kestro": the legal service's own route to a model. The device token of the sign-in is its key, and the service's
// refusals are worded for a lawyer.

import {
  KESTRO_MODEL_ID,
  activeBrand,
  brandLangOf,
  brandParams,
  errorText,
  format,
  parseRecord,
  recordOf,
  textOf,
  type BrandLang,
  type Lang,
} from '../../common'
import type { ProviderConfig } from './channels'

/** The sign-in to the service. */
export interface ServiceAccount {
  /** Nothing while the user is signed out. */
  token(): Promise<string | undefined>
  /** The service has refused this token: whoever is signed in with it is signed out, and every page is told. */
  refused(token: string): void
}

type Key = 'signInRequired' | 'aiDeviceSignedOut' | 'aiReauthorize' | 'aiServiceInterrupted' | 'aiMonthlyLimit'

const TEXTS: Record<BrandLang, Record<Key, string>> = {
  en: {
    signInRequired: 'Sign in to your account to use the assistant.',
    aiDeviceSignedOut:
      'The connection to {service} was interrupted: this device is no longer linked to your account. Sign in again in Settings → Account, then resend the message.',
    aiReauthorize: 'This device is not authorised for the {service} assistant yet. Sign out and sign in again in Settings → Account.',
    aiServiceInterrupted: 'The connection to {service} was briefly interrupted. Please try again in a minute.',
    aiMonthlyLimit: 'The monthly request limit of your {service} plan is used up. It renews next month, or you can change the plan.',
  },
  ru: {
    signInRequired: 'Войдите в аккаунт, чтобы пользоваться ассистентом.',
    aiDeviceSignedOut:
      'Связь с {service} прервана: это устройство больше не привязано к вашему аккаунту. Войдите снова в разделе «Настройки → Аккаунт» и повторите сообщение.',
    aiReauthorize: 'У этого устройства пока нет доступа к ассистенту {service}. Выйдите и войдите снова в разделе «Настройки → Аккаунт».',
    aiServiceInterrupted: 'Связь с {service} временно прервалась. Повторите попытку через минуту.',
    aiMonthlyLimit: 'Месячный лимит запросов по тарифу {service} исчерпан. Он обновится в следующем месяце, либо можно сменить тариф.',
  },
  pt: {
    signInRequired: 'Inicie sessão na sua conta para usar o assistente.',
    aiDeviceSignedOut:
      'A ligação ao {service} foi interrompida: este dispositivo já não está associado à sua conta. Inicie sessão novamente em Definições → Conta e reenvie a mensagem.',
    aiReauthorize:
      'Este dispositivo ainda não está autorizado a usar o assistente do {service}. Termine a sessão e volte a entrar em Definições → Conta.',
    aiServiceInterrupted: 'A ligação ao {service} foi interrompida por instantes. Tente novamente dentro de um minuto.',
    aiMonthlyLimit: 'O limite mensal de pedidos do seu plano {service} esgotou-se. Renova-se no próximo mês, ou pode mudar de plano.',
  },
}

/** The body behind the status may have been cut short. */
const HTTP_FAILURE = /^HTTP (\d{3}):\s*([\s\S]*)$/

/** Laid over the stored settings of the provider; nothing while the user is signed out. */
export async function kestroProviderPatch(account: ServiceAccount): Promise<ProviderConfig | undefined> {
  const apiKey = await account.token()
  if (!apiKey) return undefined
  return { apiKey, model: KESTRO_MODEL_ID, baseUrl: `${activeBrand().apiBaseUrl.replace(/\/+$/, '')}/api/office/ai` }
}

export function authText(lang: Lang, key: Key): string {
  return format(TEXTS[brandLangOf(lang)][key], brandParams(lang))
}

/** The message for the user, or nothing when the failure is none of the service's own. `token` is the one that the request carried. */
export function kestroAiFailure(failure: unknown, lang: Lang, account: ServiceAccount, token: string): string | undefined {
  const [, status, body = ''] = HTTP_FAILURE.exec(errorText(failure).trim()) ?? []
  const reply = parseRecord(body)
  const inner = recordOf(reply.error)
  const code = textOf(reply.code) || textOf(reply.error) || textOf(inner.code)
  switch (status) {
    case '401':
      account.refused(token)
      return authText(lang, 'aiDeviceSignedOut')
    case '403':
      return code === 'insufficient_scope' ? authText(lang, 'aiReauthorize') : undefined
    case '429':
      return code === 'message_limit_exceeded' ? authText(lang, 'aiMonthlyLimit') : undefined
    case '400':
      return textOf(inner.message) || textOf(reply.message) || authText(lang, 'aiServiceInterrupted')
    case '500':
    case '502':
    case '504':
      return authText(lang, 'aiServiceInterrupted')
    default:
      return undefined
  }
}
