// Shadows, glow, reflection and the third dimension.

import { present } from '../../../../common'
import { at, attr, findChild, fraction, intAttr, stated, type XNode } from '../../../office-graphics/xml'
import type { Effects, Glow, Reflection, Rotation3D, Scene3D, Shadow } from '../../model'
import { resolveColorNode, type ColorContext } from './fills'

/** The effects that shapes and pictures share. */
export function parseEffects(spPr: XNode, ctx: ColorContext): Effects {
  // A soft edge without a radius counts as 0, while a missing element stays undefined.
  const softEdge = stated(spPr, 'a:effectLst', 'a:softEdge')
  return present<Effects>({
    shadow: parseShadow(spPr, ctx),
    glow: parseGlow(spPr, ctx),
    reflection: parseReflection(spPr),
    scene3d: parseScene3D(spPr, ctx),
    softEdge: softEdge && (intAttr(softEdge, 'rad') ?? 0),
  })
}

/** An outer shadow hides an inner one. */
export function parseShadow(holder: XNode, ctx: ColorContext): Shadow | undefined {
  const outer = stated(holder, 'a:effectLst', 'a:outerShdw')
  const shadow = outer ?? stated(holder, 'a:effectLst', 'a:innerShdw')
  // The choice falls before the colour is resolved, so an outer shadow whose colour cannot be told
  // leaves no shadow at all, even beside a readable inner one.
  const color = shadow && resolveColorNode(shadow, ctx)
  if (!color) return undefined
  // A skew of 0 is treated like a missing one, whereas blur, distance and direction fall back to
  // 0.
  const skew = (name: string): number | undefined => degrees(intAttr(shadow, name)) || undefined
  return present<Shadow>({
    color,
    blurRad: intAttr(shadow, 'blurRad') ?? 0,
    dist: intAttr(shadow, 'dist') ?? 0,
    dirDeg: degrees(intAttr(shadow, 'dir')) ?? 0,
    inner: outer ? undefined : true,
    sx: fraction(shadow, 'sx'),
    sy: fraction(shadow, 'sy'),
    kxDeg: skew('kx'),
    kyDeg: skew('ky'),
    algn: attr(shadow, 'algn'),
  })
}

export function parseGlow(holder: XNode, ctx: ColorContext): Glow | undefined {
  const glow = stated(holder, 'a:effectLst', 'a:glow')
  // Without a colour there is no glow, whatever its radius.
  const color = glow && resolveColorNode(glow, ctx)
  return color ? { color, radius: intAttr(glow, 'rad') ?? 0 } : undefined
}

function parseReflection(holder: XNode): Reflection | undefined {
  const reflection = stated(holder, 'a:effectLst', 'a:reflection')
  if (!reflection) return undefined
  // An element without attributes still gives a reflection, with no blur or distance and with
  // startA and endPos at 1.
  return {
    blurRad: intAttr(reflection, 'blurRad') ?? 0,
    startA: fraction(reflection, 'stA') ?? 1,
    endPos: fraction(reflection, 'endPos') ?? 1,
    dist: intAttr(reflection, 'dist') ?? 0,
  }
}

function parseScene3D(spPr: XNode, ctx: ColorContext): Scene3D | undefined {
  const camera = at(spPr, 'a:scene3d', 'a:camera')
  const cameraPreset = attr(camera, 'prst')
  // The camera preset decides for the whole record: without it light, depth and material are
  // dropped too, even where the shape states them.
  if (!cameraPreset) return undefined
  const light = at(spPr, 'a:scene3d', 'a:lightRig')
  // Stands beside a:scene3d in the shape's properties, not inside it.
  const solid = at(spPr, 'a:sp3d')
  return present<Scene3D>({
    cameraPreset,
    cameraRot: rotationOf(findChild(camera, 'a:rot')),
    lightRig: attr(light, 'rig'),
    lightDir: attr(light, 'dir'),
    lightRot: rotationOf(findChild(light, 'a:rot')),
    extrusionEmu: intAttr(solid, 'extrusionH'),
    zEmu: intAttr(solid, 'z'),
    extrusionColor: resolveColorNode(findChild(solid, 'a:extrusionClr'), ctx),
    material: attr(solid, 'prstMaterial'),
  })
}

function rotationOf(node: XNode | undefined): Rotation3D | undefined {
  // The angles stay in the units of the file, unlike those of a shadow, and one that is not given
  // counts as 0.
  return node && { lat: intAttr(node, 'lat') ?? 0, lon: intAttr(node, 'lon') ?? 0, rev: intAttr(node, 'rev') ?? 0 }
}

/**
 * Files count these angles in 60,000ths of a degree, so 2,700,000 becomes 45. Undefined passes
 * through, which lets each caller pick its own fallback.
 */
function degrees(angle: number | undefined): number | undefined {
  return angle === undefined ? undefined : angle / 60_000
}
