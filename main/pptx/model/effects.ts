// Shadows and other effects. Lengths are EMU.

import type { Fill } from '../../office-graphics/paints'

/** The effects that shapes and pictures share. */
export interface Effects {
  shadow?: Shadow
  glow?: Glow
  reflection?: Reflection
  scene3d?: Scene3D
  /** The radius of the soft edge. */
  softEdge?: number
}

export interface ShapeEffects extends Effects {
  fillOverlay?: Fill
}

export interface Shadow {
  color: string
  blurRad: number
  dist: number
  dirDeg: number
  inner?: true
  /** Scale and skew are present only where the file gives them. */
  sx?: number
  sy?: number
  kxDeg?: number
  kyDeg?: number
  algn?: string
}

export interface Glow {
  color: string
  radius: number
}

export interface Reflection {
  blurRad: number
  /** Fractions. */
  startA: number
  endPos: number
  dist: number
}

export interface Scene3D {
  cameraPreset: string
  cameraRot?: Rotation3D
  lightRig?: string
  lightDir?: string
  lightRot?: Rotation3D
  extrusionEmu?: number
  zEmu?: number
  extrusionColor?: string
  material?: string
}

/** 60000ths of a degree. */
export interface Rotation3D {
  lat: number
  lon: number
  rev: number
}
