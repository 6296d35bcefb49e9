// The measures of presentation files.

export const EMU_PER_PX = 9525
export const EMU_PER_POINT = 12_700
export const PER_DEGREE = 60_000 // units of an angle
export const WHOLE = 100_000 // 100 %
