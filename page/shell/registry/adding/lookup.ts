// What is typed to find a company: sent as the register wants it, or refused before anything is asked.

import type { RegistryLookup } from '../../../../main/service/records/registry'
import type { ShellKey } from '../../strings'
import { isValidNipc, resolveLookupTarget } from '../identifiers'
import type { RegistryLang } from '../words'

/** Why a text is not sent. */
export function lookupRefusal(text: string, lang: RegistryLang, canSearchNames: boolean): ShellKey | undefined {
  const target = resolveLookupTarget(text, { labelled: true, contour: lang })
  switch (target?.kind) {
    case 'nif':
      return isValidNipc(target.value) ? undefined : 'ktRgErrPersonNif'
    case 'ogrn':
      return 'ktRgErrOgrn'
    case 'invalid':
      return 'ktRgErrCheckDigit'
    case 'name':
      if (lang === 'pt') return 'ktRgErrNifNeeded'
      return canSearchNames ? undefined : 'ktRgErrNameSearchOff'
    default:
      return undefined
  }
}

/** Numbers go without their labels and spaces. */
export function lookupQuery(text: string, lang: RegistryLang): string {
  const target = resolveLookupTarget(text, { labelled: true, contour: lang })
  return target && target.kind !== 'invalid' ? target.value : text.trim()
}

export function nothingFound(reason: RegistryLookup['reason']): ShellKey {
  if (reason === 'invalid') return 'ktRgReasonInvalid'
  return reason === 'inn-required' ? 'ktRgReasonInnRequired' : 'ktRgReasonNotFound'
}
