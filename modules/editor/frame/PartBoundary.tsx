// A part of a page that cannot be drawn goes by itself: the document stays open beside it, with all that is unsaved, and can be saved.

import { Component, type ReactNode } from 'react'

/** What fails again so soon would go on failing. */
const AGAIN_MS = 5_000

export interface PartBoundaryProps {
  /** The part stays away for a while. */
  onGone: () => void
  children: ReactNode
}

interface PartState {
  isGone: boolean
  failedAtMs: number
}

export class PartBoundary extends Component<PartBoundaryProps, PartState> {
  static getDerivedStateFromError(): PartState {
    return { isGone: true, failedAtMs: performance.now() }
  }

  /** The part may show something else by now. */
  static getDerivedStateFromProps(_: PartBoundaryProps, { isGone, failedAtMs }: PartState): Partial<PartState> | null {
    return isGone && performance.now() - failedAtMs > AGAIN_MS ? { isGone: false } : null
  }

  override state: PartState = { isGone: false, failedAtMs: -Infinity }
  #failedBeforeMs = -Infinity

  override componentDidCatch(): void {
    const { failedAtMs } = this.state
    const isAgain = failedAtMs - this.#failedBeforeMs < AGAIN_MS
    this.#failedBeforeMs = failedAtMs
    if (isAgain) this.props.onGone()
    // Drawn anew, it has forgotten what it failed for, such as a word in a field.
    else this.setState({ isGone: false })
  }

  override render(): ReactNode {
    return this.state.isGone ? null : this.props.children
  }
}
