import { useEffect, useState } from 'react'
import type { DocsApi } from '../../../bridge'
import type { DocsEditor } from '../editing/editor'
import { startEngine, type OpenedDocument } from '../engine/engine'
import { DocumentCanvas } from './DocumentCanvas'

export function DocsPage({ api }: { api: DocsApi }) {
  const [file, setFile] = useState<OpenedDocument>()
  const [, setEditor] = useState<DocsEditor>()
  useEffect(() => {
    const engine = startEngine()
    void api.pendingOpen().then(async reply => {
      setFile(await (reply && 'data' in reply ? engine.open(reply.data) : engine.blank()))
    })
  }, [api])
  return <main className="docs">{file && <DocumentCanvas file={file} onEditor={setEditor} />}</main>
}
