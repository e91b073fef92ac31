// A new check: of a company that is looked up first, or of a person whose details are typed.

import { useState } from 'react'
import type { RegistryCapabilities } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Segments } from '../../../ui'
import { Card } from '../../patterns'
import { useRegistryLang } from '../language'
import { SUBJECT_KIND_WORDS, registryWord } from '../words'
import { CompanyLookup } from './CompanyLookup'
import { PersonForm } from './PersonForm'
import type { AddingProps } from './use-creation'
import './adding.css'

export function AddSubject({ capabilities, ...adding }: AddingProps & { capabilities: RegistryCapabilities }) {
  const { t } = useI18n()
  const lang = useRegistryLang()
  const { subjectKinds, searchByName, limits } = capabilities
  const [kind, setKind] = useState(subjectKinds[0] ?? 'organization')
  return (
    <Card title={t('ktRgAddTitle')}>
      {subjectKinds.length > 1 && (
        <div className="adding-kinds">
          <Segments
            label={t('ktRgKindLabel')}
            value={kind}
            options={subjectKinds.map(value => ({ value, label: registryWord(SUBJECT_KIND_WORDS, value, lang) }))}
            onPick={setKind}
          />
        </div>
      )}
      {kind === 'person' ? (
        <PersonForm {...adding} isCheckLeft={limits.available} />
      ) : (
        <CompanyLookup {...adding} kind={kind} canSearchNames={searchByName} isCheckLeft={limits.available} />
      )}
    </Card>
  )
}
