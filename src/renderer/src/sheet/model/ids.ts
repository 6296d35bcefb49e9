// Ids of sheets, tables and objects.

/** The first 8 characters of a random UUID. */
export function newId(): string {
  return crypto.randomUUID().slice(0, 8)
}
