/** Resolves after the next paint, so that the effect of a tap is visible before more work starts. */
export const afterPaint = () =>
  new Promise<void>(done => {
    requestAnimationFrame(() => setTimeout(done))
    // A page in the background is not painted.
    setTimeout(done, 100)
  })
