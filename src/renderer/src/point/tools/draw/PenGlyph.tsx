// The small upright picture of a pen.

import type { ReactNode } from 'react'
import type { PenKind } from '../../ink'

const METAL = '#9aa3ad'
const NIB = '#39424d'
const WOOD = '#ecd2a4'
const COLLAR = '#dfe3e8'
/**
 * Matched as exact strings, so a colour in capitals or in short form would not count as pale.
 */
const PALE = ['#ffffff', '#ffff00', '#fff100']

/** In a box of 24 × 40. What has no fill of its own takes the pen's colour. */
const FIGURES: Record<PenKind, ReactNode> = {
  pen: (
    <>
      <rect x="6" y="1" width="12" height="21" rx="2" />
      <path d="M6 20h12v4H6z" fill={METAL} />
      <path d="M6.5 24h11l-3.5 10h-4z" fill={NIB} />
      <path d="M10 34h4l-2 5z" />
    </>
  ),
  pencil: (
    <>
      <path d="M6 5h12v20H6z" />
      <rect x="6" y="1" width="12" height="5" rx="1" fill={METAL} />
      <path d="M6 25h12l-4 9h-4z" fill={WOOD} />
      <path d="M10 34h4l-2 5z" />
    </>
  ),
  highlighter: (
    <>
      <rect x="4" y="1" width="16" height="22" rx="2" />
      <path d="M5 23h14l-2 7H7z" fill={COLLAR} />
      <path d="M8 30h8v4l-8 5z" />
    </>
  ),
}

/**
 * The width follows the 24 × 40 box: size 40 is 24 wide, size 26 is 15.6. Fill and stroke sit on
 * the group, so parts without a fill inherit the pen's colour and every part inherits the outline.
 */
export function PenGlyph({ kind, color, size = 40 }: { kind: PenKind; color: string; size?: number }) {
  // A highlighter is outlined in any colour, the other kinds only in a pale one, which would be
  // hard to see on a light ribbon.
  const isOutlined = kind === 'highlighter' || PALE.includes(color)
  return (
    <svg width={0.6 * size} height={size} viewBox="0 0 24 40" aria-hidden="true">
      <g fill={color} stroke={isOutlined ? METAL : 'none'} strokeWidth={0.8} strokeLinejoin="round">
        {FIGURES[kind]}
      </g>
    </svg>
  )
}
