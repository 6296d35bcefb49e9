// What the frame says of an app's documents.

export interface DocumentWords {
  deletedTitle: string
  deleted: string
  deniedTitle: string
  denied: string
  opening: string
  waiting: string
  unreadable: string
  /** Under the question whether to save. */
  goesBack: string
  isDeleted: string
}
