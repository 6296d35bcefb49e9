// What the guard in a page and the shell tell each other.

/** An event for the guard: the shell loads the page anew, and nobody needs to be asked. */
export const LEAVING = 'quorvel:leaving'

export type GuardNews =
  | { kind: 'address'; address: string } // a link or script wants to go there
  | { kind: 'audience'; display: number } // the next window is the slide show's; 0: no display chosen
  | { kind: 'audience-left' } // a film there ended its own full screen, or the screens have changed
  | { kind: 'fullscreen-key' }
  | { kind: 'fullscreen-left' } // the page ended its own full screen
  | { kind: 'reload' }
  | { kind: 'stored'; key: string; value: string | null } // in local storage; null: removed
  | { kind: 'title'; title: string }
