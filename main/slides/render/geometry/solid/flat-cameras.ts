// Cameras that only turn or mirror what is flat anyway, so that no faces are needed.

import type { Scene3D } from '../../../../pptx/model'
import { cameraOf, type Camera } from './cameras'

const TOLERANCE_DEG = 0.5

/** How far a shape is turned clockwise; nothing when it is seen from aside or has depth. */
export function inPlaneRotationDeg(scene: Scene3D): number | undefined {
  const camera = flatCamera(scene)
  if (!camera) return undefined
  const [lat, lon, rev] = camera.angles
  return isNear(lat, 0) && isNear(lon, 0) ? 0 - rev : undefined
}

/** Also sees the back of a picture. Nothing when it stays as it is. */
export function flatCameraMirror(scene: Scene3D): { flipH: boolean; flipV: boolean; rotationDeg: number } | undefined {
  const camera = flatCamera(scene)
  if (!camera?.isParallel || camera.skew !== 0) return undefined
  const [lat, lon, rev] = camera.angles
  const [flipV, flipH] = [isNear(lat, 180), isNear(lon, 180)]
  if (!(flipV || isNear(lat, 0)) || !(flipH || isNear(lon, 0))) return undefined
  return flipH || flipV || rev !== 0 ? { flipH, flipV, rotationDeg: 0 - rev } : undefined
}

function flatCamera(scene: Scene3D): Camera | undefined {
  return (scene.extrusionEmu ?? 0) > 0 || scene.zEmu ? undefined : cameraOf(scene)
}

function isNear(deg: number, wanted: number): boolean {
  const apart = (((deg - wanted) % 360) + 360) % 360
  return Math.min(apart, 360 - apart) <= TOLERANCE_DEG
}
