// The records that the registers hold about a subject. Those of one reading never change, so they are asked for once.

import { useEffect, useState } from 'react'
import type { RegistryProfile, RegistrySection, RegistrySubject } from '../../../../main/service/records/registry'
import { answerOf } from '../../requests'
import { problemOf, type Problem } from '../problems'

/** By reading. Lives as long as the page. */
const known = new Map<string, readonly RegistrySection[]>()

export interface Sections {
  /** Changes when the subject is checked anew. */
  reading: string
  /** Sections of the last reading stay until the new ones are there. */
  sections?: readonly RegistrySection[]
  problem?: Problem
}

export function useSections({ uuid, checkedAt, checking }: RegistrySubject): Sections {
  const reading = `${uuid}:${checkedAt ?? ''}`
  const [shown, setShown] = useState<Sections>({ reading, sections: known.get(reading) })
  useEffect(() => {
    if (checking) return
    let isWanted = true
    void readSections(uuid, reading).then(next => {
      if (isWanted) setShown(last => ({ ...last, problem: undefined, ...next }))
    })
    return () => {
      isWanted = false
    }
  }, [uuid, reading, checking])
  return shown
}

async function readSections(uuid: string, reading: string): Promise<Partial<Sections>> {
  const kept = known.get(reading)
  if (kept) return { reading, sections: kept }
  const answer = await answerOf(kestroRegistry.sections(uuid))
  if (!answer.ok) return { problem: problemOf(answer) }
  known.set(reading, answer.value)
  return { reading, sections: answer.value }
}

/** Without the yearly accounts when the registry card shows the same years already. */
export function sectionsBesideProfile(
  sections: readonly RegistrySection[],
  profile: Pick<RegistryProfile, 'finances'> | null,
): readonly RegistrySection[] {
  const years = new Set(profile?.finances.map(({ year }) => year))
  if (years.size === 0) return sections
  const isRepeated = ({ id, rows, rowCount, total }: RegistrySection): boolean =>
    id === 'pt_finances' && rows.length >= Math.max(rowCount, total ?? 0) && rows.every(row => years.has(yearOf(row)))
  return sections.filter(section => !isRepeated(section))
}

function yearOf({ key, cells }: RegistrySection['rows'][number]): number {
  const text = (cells.year?.text ?? key).trim()
  return /^\d{4}$/.test(text) ? Number(text) : Number.NaN
}
