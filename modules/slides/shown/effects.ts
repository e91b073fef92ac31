// How each effect of an animation looks.

import type { SlideAnimation } from '../../../main/hosts/slides/channels'
import { turned, type Point } from '../deck/places'
import { isExit, type TimedAnimation } from './steps'

/** What is missing is as the element stands. */
interface Frame {
  /** 0 to 1. */
  at?: number
  /** Shares of the slide. */
  move?: Point
  scale?: readonly [number, number]
  turn?: number
  opacity?: number
  clip?: string
}

const NOW: Frame = {}
const WHOLE: Frame = { clip: 'inset(0 0 0 0)' }
const TURN_STEPS = 40
const PATH_STEPS = 60
const DEFAULT_PATH = 'M 0 0 L 0.25 0'

const FRAMES: Record<Exclude<SlideAnimation['effect'], 'motionPath'>, readonly Frame[]> = {
  appear: [{ opacity: 0 }, { opacity: 0 }],
  fade: [{ opacity: 0 }, NOW],
  flyIn: [{ move: { x: 0, y: 1 } }, NOW],
  wipe: [{ clip: 'inset(100% 0 0 0)' }, WHOLE],
  wipeDown: [{ clip: 'inset(0 0 100% 0)' }, WHOLE],
  splitIn: [{ clip: 'inset(50% 0 50% 0)' }, WHOLE],
  bounce: [
    { move: { x: 0, y: -0.25 } },
    { at: 0.55 },
    { at: 0.7, move: { x: 0, y: -0.08 } },
    { at: 0.85 },
    { at: 0.92, move: { x: 0, y: -0.03 } },
    NOW,
  ],
  flipIn: [{ opacity: 0, scale: [0.001, 1] }, NOW],
  zoom: [{ scale: [0.001, 0.001] }, NOW],
  pulse: [NOW, { scale: [1.06, 1.06] }, NOW],
  // Half turns would be the same either way.
  spin: Array.from({ length: TURN_STEPS + 1 }, (_, step) => ({ turn: (360 * step) / TURN_STEPS })),
  grow: [NOW, { scale: [1.5, 1.5] }],
  teeter: [NOW, { at: 0.125, turn: -9 }, { at: 0.375, turn: 9 }, { at: 0.625, turn: -6 }, { at: 0.875, turn: 3 }, NOW],
  disappear: [NOW, NOW],
  fadeOut: [NOW, { opacity: 0 }],
  flyOut: [NOW, { move: { x: 0, y: 1 } }],
  wipeOut: [WHOLE, { clip: 'inset(100% 0 0 0)' }],
  shrink: [NOW, { scale: [0.01, 0.01], turn: -90 }],
  zoomOut: [NOW, { scale: [0.01, 0.01] }],
}

/** The slide's size, in its own pixels, and how far the element is turned. */
export interface Surroundings {
  width: number
  height: number
  rotationDeg: number
}

/** With `isOver` it is shown as it stands once it has run. */
export function animate(element: SVGGraphicsElement, animation: TimedAnimation, around: Surroundings, isOver: boolean): void {
  const { effect, durationMs, startMs } = animation
  const stays = effect === 'grow' || effect === 'motionPath'
  if (isOver && !stays) return
  const frames = framesOf(animation)
  const timing: KeyframeAnimationOptions = {
    duration: effect === 'appear' || effect === 'disappear' ? 1 : Math.max(1, durationMs),
    delay: startMs,
    fill: stays ? 'both' : 'backwards',
    easing: effect === 'bounce' || effect === 'spin' ? 'linear' : 'ease-out',
  }
  // On top of where the element stands, and of what earlier animations have left.
  const running = [element.animate(movesOf(frames, element, around), { ...timing, composite: 'add' })]
  const looks = frames.map(({ at, opacity, clip }) => ({
    ...(at !== undefined && { offset: at }),
    ...(opacity !== undefined && { opacity }),
    ...(clip !== undefined && { clipPath: clip }),
    // What leaves is hidden already, and is seen until it has gone.
    ...(isExit(animation) && { visibility: 'visible' }),
  }))
  if (!stays) running.push(element.animate(looks, timing))
  if (isOver) for (const animated of running) animated.finish()
}

function framesOf({ effect, motionPath = DEFAULT_PATH }: SlideAnimation): readonly Frame[] {
  if (effect !== 'motionPath') return FRAMES[effect]
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  // Lengths near 0 are measured badly.
  const scale = 1000
  path.setAttribute(
    'd',
    motionPath.replaceAll(/-?\d*\.?\d+(?:e-?\d+)?/gi, number => String(Number(number) * scale)),
  )
  const length = path.getTotalLength()
  return Array.from({ length: PATH_STEPS + 1 }, (_, step) => {
    const { x, y } = path.getPointAtLength((length * step) / PATH_STEPS)
    return { move: { x: x / scale, y: y / scale } }
  })
}

function movesOf(frames: readonly Frame[], element: SVGGraphicsElement, { width, height, rotationDeg }: Surroundings): Keyframe[] {
  const { x, y, width: w, height: h } = element.getBBox()
  const centre = { x: x + w / 2, y: y + h / 2 }
  return frames.map(({ at, move = { x: 0, y: 0 }, scale = [1, 1], turn = 0 }) => {
    // The element's own directions may be turned.
    const by = turned({ x: move.x * width, y: move.y * height }, -rotationDeg)
    const around = `rotate(${turn}deg) scale(${scale[0]}, ${scale[1]}) translate(${-centre.x}px, ${-centre.y}px)`
    return { ...(at !== undefined && { offset: at }), transform: `translate(${by.x + centre.x}px, ${by.y + centre.y}px) ${around}` }
  })
}
