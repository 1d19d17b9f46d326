/** Resolves after the next paint, so that the effect of a tap is visible before more work starts. */
export const afterPaint = () =>
  new Promise<void>(done => {
    requestAnimationFrame(() => setTimeout(done))
    // A page in the background isn't painted, so don't wait for that.
    setTimeout(done, 100)
  })
