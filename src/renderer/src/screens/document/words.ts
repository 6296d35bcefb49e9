// What the frame says of an app's documents.

export interface DocumentWords {
  deletedTitle: string
  deleted: string
  deniedTitle: string
  denied: string
  opening: string
  waiting: string
  unreadable: string
  /** Under the question whether to save: what declining does, and where the changes are when the file stays as it is. */
  goesBack: string
  goesBackToSaved: string
  isDeleted: string
  /** Where the app lists the versions of a document: that one is kept first. */
  keepsVersion?: string
  keptApart: string
  /** The way back to the start screen. */
  back: string
  /** The name box. */
  name: string
  /** The search box. */
  search?: string
  /** In place of the usual save state while the account is out of reach. */
  offline?: string
}
