// Showing a sign before work that holds the page up.

/** Once the page has been drawn with what changed now. */
export const painted = () =>
  new Promise<void>(resolve => {
    requestAnimationFrame(() => requestAnimationFrame(() => resolve()))
    setTimeout(resolve, 100) // a hidden window has no frames
  })
