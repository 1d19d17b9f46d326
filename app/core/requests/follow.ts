/** An answer that may come twice. */
export interface Answers<T> extends Promise<T> {
  /** What is known of it already, for those who can't wait a moment. */
  stored?: T
  /** What the server says, where the device has answered before it. */
  fresh?: Promise<T>
}

/** Takes the answer, or both; `fail` also hears a failure after the first one. Settles when something is known. */
export async function follow<T>(asked: Answers<T>, take: (answer: T) => void, fail: (reason: unknown) => void) {
  await asked.then(take, fail)
  void asked.fresh?.then(take, fail)
}

/** What the server says, for those who have no use for what the device knew. The device keeps it. */
export const latest = <T>(asked: Answers<T>): Promise<T> => asked.then(known => asked.fresh ?? known)
