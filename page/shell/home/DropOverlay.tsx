// Tells, while files are dragged over the page, that dropping opens them. The bridge's drop handler does the opening.

import { Download } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '../strings'
import { OPEN_LOCAL_EXTENSIONS } from './sections'
import './drop-overlay.css'

export function DropOverlay() {
  const { t } = useI18n()
  const [depth, setDepth] = useState(0)
  useEffect(() => {
    // Every element that the drag passes is entered and left, so the two are counted against each other.
    const count = (change: number) => (event: DragEvent) => {
      if (event.dataTransfer?.types.includes('Files')) setDepth(known => Math.max(0, known + change))
    }
    const handlers = { dragenter: count(1), dragleave: count(-1), drop: () => setDepth(0), blur: () => setDepth(0) }
    for (const [name, handler] of Object.entries(handlers)) window.addEventListener(name, handler as EventListener)
    return () => {
      for (const [name, handler] of Object.entries(handlers)) window.removeEventListener(name, handler as EventListener)
    }
  }, [])
  if (depth === 0) return null
  return (
    <div className="drop-overlay" aria-hidden>
      <div className="drop-card">
        <Download />
        <strong>{t('dropToOpenTitle')}</strong>
        <span>{OPEN_LOCAL_EXTENSIONS}</span>
      </div>
    </div>
  )
}
