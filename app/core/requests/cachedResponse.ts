/** Resolves with the cached response if there is one, otherwise with that of the server. */
export interface CachedResponse<T> extends Promise<T> {
  /** The cached response, if it can be read synchronously. */
  stored?: T
  /** The response of the server, if the promise itself resolves with the cached one. */
  fresh?: Promise<T>
}

/**
 * Calls `take` with the cached response, then with that of the server, or `fail` if one of them can't be loaded.
 * Resolves after the first of the two.
 */
export async function applyCachedThenFresh<T>(
  asked: CachedResponse<T>,
  take: (response: T) => void,
  fail: (reason: unknown) => void,
) {
  await asked.then(take, fail)
  void asked.fresh?.then(take, fail)
}

/** Resolves with the response of the server, which also updates the cache. Ignores the cached response. */
export const freshOnly = <T>(asked: CachedResponse<T>): Promise<T> => asked.then(known => asked.fresh ?? known)
