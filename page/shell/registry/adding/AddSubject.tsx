// A new check: of a company that is looked up first, or of a person whose details are typed.

import { useState } from 'react'
import type { CounterpartySubjectKind } from '../../../../common/service-input'
import type { RegistryCapabilities } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Segments } from '../../../ui'
import { Bars, Card } from '../../patterns'
import { REGISTRY_LANG as lang } from '../language'
import { SUBJECT_KIND_WORDS, registryWord } from '../words'
import { CompanyLookup } from './CompanyLookup'
import { PersonForm } from './PersonForm'
import type { AddingProps } from './use-creation'
import './adding.css'

interface AddSubjectProps extends AddingProps {
  /** Not known at first: a number can be typed already. */
  capabilities: RegistryCapabilities | undefined
  /**
   * Only the company lookup takes the focus; the person form is not told of this.
   */
  takesFocus: boolean
}

export function AddSubject({ capabilities, takesFocus, ...adding }: AddSubjectProps) {
  const { t } = useI18n()
  // Until the capabilities arrive there are no kinds, so no picker is drawn, and names count as
  // not searchable.
  const { subjectKinds = [], searchByName = false, limits } = capabilities ?? {}
  // Unknown limits count as a check left, so the page does not say they are used up before the
  // service has told.
  const isCheckLeft = limits?.available ?? true
  // Stays undefined until the user picks, so that the service's first kind can still take effect
  // when it arrives.
  const [picked, setPicked] = useState<CounterpartySubjectKind>()
  // With nothing known this is 'organization'. If ['organization', 'person'] arrives next, it
  // stays so, and the lookup keeps its typed text; if ['person'] arrives, the form changes to that
  // of a person.
  const kind = picked ?? subjectKinds[0] ?? 'organization'
  return (
    <Card title={t('ktRgAddTitle')}>
      {subjectKinds.length > 1 && (
        <div className="adding-kinds">
          <Segments
            label={t('ktRgKindLabel')}
            value={kind}
            options={subjectKinds.map(value => ({ value, label: registryWord(SUBJECT_KIND_WORDS, value, lang) }))}
            onPick={setPicked}
          />
        </div>
      )}
      {kind === 'person' ? (
        <PersonForm {...adding} isCheckLeft={isCheckLeft} />
      ) : (
        <CompanyLookup
          {...adding}
          kind={kind}
          canFind={capabilities !== undefined}
          canSearchNames={searchByName}
          isCheckLeft={isCheckLeft}
          // Whoever picks a kind goes on from there.
          takesFocus={takesFocus && picked === undefined}
        />
      )}
      {!capabilities && <Bars lines={4} />}
    </Card>
  )
}
