/** Lets what has just changed be drawn before more work begins: a tap shows its effect at once. */
export const afterPaint = () =>
  new Promise<void>(done => {
    requestAnimationFrame(() => setTimeout(done))
    // Nothing is drawn where nobody looks.
    setTimeout(done, 100)
  })
