// Buttons with a sign that tells where they lead.

import type { Drawing } from './drawing'
import { PathB } from './path-builder'

/** Draws into a square that reaches from -1 to 1. */
type Sign = (path: PathB) => PathB

const SIGNS: Record<string, Sign> = {
  Home: path => path.polygon(0, -1, 1, 0, 0.75, 0, 0.75, 1, -0.75, 1, -0.75, 0, -1, 0).lines(-0.2, 1, -0.2, 0.4, 0.2, 0.4, 0.2, 1),
  Help: path => path.arc(0, -0.45, 0.45, 0.45, 180, 240, 'M').Q(0, 0.1, 0, 0.45).ellipse(0, 0.8, 0.12, 0.12),
  Information: path => path.ellipse(0, 0, 1, 1).ellipse(0, -0.55, 0.14, 0.14).polygon(-0.14, -0.25, 0.14, -0.25, 0.14, 0.7, -0.14, 0.7),
  ForwardNext: path => path.polygon(-0.8, -1, 0.8, 0, -0.8, 1),
  BackPrevious: path => path.polygon(0.8, -1, -0.8, 0, 0.8, 1),
  End: path => path.polygon(-1, -1, 0.5, 0, -1, 1).polygon(0.75, -1, 1, -1, 1, 1, 0.75, 1),
  Beginning: path => path.polygon(1, -1, -0.5, 0, 1, 1).polygon(-0.75, -1, -1, -1, -1, 1, -0.75, 1),
  Return: path =>
    path
      .lines(1, -0.4, 0.5, -1, 0, -0.4, 0.25, -0.4, 0.25, 0.3)
      .arc(-0.1, 0.3, 0.35, 0.35, 0, 180)
      .L(-0.45, -0.7)
      .L(-0.95, -0.7)
      .L(-0.95, 0.3)
      .arc(-0.1, 0.3, 0.85, 0.7, 180, -180)
      .L(0.75, -0.4)
      .Z(),
  Document: path => path.polygon(-0.75, -1, 0.35, -1, 0.75, -0.6, 0.75, 1, -0.75, 1).lines(0.35, -1, 0.35, -0.6, 0.75, -0.6),
  Sound: path =>
    path
      .polygon(-1, -0.35, -0.5, -0.35, 0.1, -1, 0.1, 1, -0.5, 0.35, -1, 0.35)
      .lines(0.35, -0.4, 1, -0.75)
      .lines(0.35, 0, 1, 0)
      .lines(0.35, 0.4, 1, 0.75),
  Movie: path => path.polygon(-1, -0.5, 0.5, -0.5, 0.5, -0.2, 1, -0.45, 1, 0.45, 0.5, 0.2, 0.5, 0.5, -1, 0.5),
}

/** A share of the shorter side: half the sign. */
const SIGN_SIZE = 3 / 8

export const ACTION_BUTTONS: Record<string, Drawing> = Object.fromEntries(
  Object.entries(SIGNS).map(([name, sign]): [string, Drawing] => [
    `actionButton${name}`,
    ({ w, h, ss, cx, cy }) => ({
      path: new PathB().polygon(0, 0, w, 0, w, h, 0, h),
      strokePath: sign(new PathB((x, y) => [cx + x * ss * SIGN_SIZE, cy + y * ss * SIGN_SIZE])),
    }),
  ]),
)
