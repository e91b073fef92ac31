// What a tab shows while its editor has no functions yet.

import { useEffect, useState } from 'react'
import type { PlainApi } from '../../bridge'
import { fileNameOf, type EditorModule } from '../../common'
import { useStrings } from '../../page/strings'
import { KindIcon } from '../../page/ui'
import { PLAIN_STRINGS } from './plain-strings'
import './plain-document.css'

export function PlainDocument({ kind, api }: { kind: EditorModule; api: PlainApi }) {
  const t = useStrings(PLAIN_STRINGS)
  const [name, setName] = useState('')
  useEffect(() => {
    void api.documentName().then(setName)
    return api.onRenamed(({ newPath }) => setName(fileNameOf(newPath)))
  }, [api])
  return (
    <main className="plain-document">
      <KindIcon kind={kind} sizePx={48} />
      <h1 dir="auto">{name}</h1>
      <p>{t('notShownYet')}</p>
    </main>
  )
}
