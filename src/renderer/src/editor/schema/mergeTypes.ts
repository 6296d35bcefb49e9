// The kinds of main documents of a mail merge.

export const MERGE_TYPES = ['letters', 'email', 'envelopes', 'labels', 'directory'] as const
export type MergeType = (typeof MERGE_TYPES)[number]
