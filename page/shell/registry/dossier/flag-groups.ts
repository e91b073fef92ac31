// The findings in the order in which a lawyer reads them.

import type { RegistryFlag, RegistrySeverity } from '../../../../main/service/records/registry'

/** The most severe one first. */
const SEVERITIES: readonly RegistrySeverity[] = ['stop', 'high', 'info']

/** With so many findings of one check, its group begins closed. */
const COLLAPSE_AT = 4

export interface FlagGroup {
  checkCode: string
  /** The severity of the worst of them. */
  severity: RegistrySeverity
  flags: RegistryFlag[]
  isCollapsed: boolean
}

export interface FlagGroups {
  open: FlagGroup[]
  /** The user has called them false. */
  dismissed: RegistryFlag[]
  /** The source does not confirm them any more. */
  closed: RegistryFlag[]
}

export function flagGroups(flags: readonly RegistryFlag[]): FlagGroups {
  const isFalse = ({ decision }: RegistryFlag): boolean => decision === 'false-positive'
  const shown = flags.filter(flag => flag.open && !isFalse(flag))
  const open = [...new Set(shown.map(({ checkCode }) => checkCode))].map(checkCode => {
    const found = shown.filter(flag => flag.checkCode === checkCode).toSorted(bySeverity)
    return { checkCode, severity: found[0]!.severity, flags: found, isCollapsed: found.length >= COLLAPSE_AT }
  })
  return {
    open: open.toSorted(bySeverity),
    dismissed: flags.filter(isFalse),
    closed: flags.filter(flag => !flag.open && !isFalse(flag)),
  }
}

function bySeverity(a: { severity: RegistrySeverity }, b: { severity: RegistrySeverity }): number {
  return SEVERITIES.indexOf(a.severity) - SEVERITIES.indexOf(b.severity)
}
