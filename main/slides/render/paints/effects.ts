// Shadows, glows and reflections.

import type { Stroke } from '../../../office-graphics/paints'
import type { Effects, Glow, Reflection, Shadow } from '../../../pptx/model'
import { emuToPx } from '../placing'
import type { Viewport } from '../placing/channels'
import type { RenderEffects, RenderGlow, RenderReflection, RenderShadow } from './channels'
import { resolveStroke } from './strokes'

export function resolveEffects(element: Effects & { stroke?: Stroke }, vp: Viewport): RenderEffects {
  const stroke = resolveStroke(element.stroke, vp)
  const shadow = element.shadow && resolveShadow(element.shadow, vp)
  const glow = element.glow && resolveGlow(element.glow, vp)
  const reflection = element.reflection && resolveReflection(element.reflection, vp)
  return { ...(stroke && { stroke }), ...(shadow && { shadow }), ...(glow && { glow }), ...(reflection && { reflection }) }
}

function resolveShadow({ color, blurRad, dist, dirDeg, inner, sx, sy, kxDeg, kyDeg, algn }: Shadow, { scale }: Viewport): RenderShadow {
  const distPx = emuToPx(dist, scale)
  const direction = (dirDeg * Math.PI) / 180
  return {
    color,
    blurPx: emuToPx(blurRad, scale),
    distPx,
    dirDeg,
    offsetX: Math.cos(direction) * distPx,
    offsetY: Math.sin(direction) * distPx,
    ...(inner && { inner }),
    ...(sx !== undefined && { scaleX: sx }),
    ...(sy !== undefined && { scaleY: sy }),
    ...(kxDeg && { skewXDeg: kxDeg }),
    ...(kyDeg && { skewYDeg: kyDeg }),
    ...(algn && { algn }),
  }
}

function resolveGlow({ color, radius }: Glow, { scale }: Viewport): RenderGlow {
  return { color, blurPx: emuToPx(radius, scale) }
}

function resolveReflection({ blurRad, startA, endPos, dist }: Reflection, { scale }: Viewport): RenderReflection {
  return { blurPx: emuToPx(blurRad, scale), startAlpha: startA, endPos, distPx: emuToPx(dist, scale) }
}
