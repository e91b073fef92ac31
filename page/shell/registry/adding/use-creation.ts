// Adds a subject, which spends a check. Its dossier opens as soon as it is there.

import { useState } from 'react'
import type { RegistryCreateInput } from '../../../../common/service-input'
import type { RegistryLimits } from '../../../../main/service/records/limits'
import type { RegistrySubject } from '../../../../main/service/records/registry'
import { answerOf } from '../../requests'
import { problemOf, type Problem } from '../problems'

export interface AddingProps {
  /** With the record, when it is known already. */
  onOpen: (id: string, name: string, subject?: RegistrySubject) => void
  onLimits: (limits: RegistryLimits) => void
}

export interface Creation {
  /**
   * One place for both the failures of create and those that the calling form sets itself.
   */
  problem?: Problem
  setProblem: (problem: Problem | undefined) => void
  create: (input: RegistryCreateInput) => Promise<void>
}

/**
 * The returned create resolves in failure too: the outcome is in problem or in the call of onOpen,
 * not in a return value.
 */
export function useCreation({ onOpen, onLimits }: AddingProps): Creation {
  const [problem, setProblem] = useState<Problem>()
  const create = async (input: RegistryCreateInput): Promise<void> => {
    setProblem(undefined)
    const answer = await answerOf(kestroRegistry.create(input))
    // A refusal can carry limits as well. They are passed on before the problem is shown, so a
    // refusal for want of checks also turns off what would spend another.
    const limits = answer.ok ? answer.value.limits : answer.limits
    if (limits) onLimits(limits)
    if (!answer.ok) return setProblem(problemOf(answer))
    const { subject } = answer.value
    // The whole record goes along, so the opener has it without asking for it again.
    onOpen(subject.uuid, subject.name, subject)
  }
  return { problem, setProblem, create }
}
