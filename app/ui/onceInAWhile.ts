/** Ignores what is asked for again before the time is over: a double tap acts once. */
export function onceInAWhile() {
  let until = 0
  return (milliseconds: number, action: () => void) => {
    if (performance.now() < until) return
    until = performance.now() + milliseconds
    action()
  }
}
