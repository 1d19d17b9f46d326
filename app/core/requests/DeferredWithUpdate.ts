import { getCurrentScope, onScopeDispose, type EffectScope } from 'vue'

type Callback = (value: never) => void

/**
 * What a callback belongs to: an effect scope ends it, `false` keeps it for the life of the page.
 * Left out, it is the scope of the component that registers it.
 */
export type Owner = EffectScope | false | null

export interface UpdatePromise<T> extends Promise<T> {
  /** Hears every answer after the first. */
  update(callback: (value: T) => void, owner?: Owner): UpdatePromise<T>
  /** Hears every failure after a first answer. */
  mistake(callback: (reason: unknown) => void, owner?: Owner): UpdatePromise<T>
  release(callback: Callback): void
  then<A = T, B = never>(
    onAnswer?: ((value: T) => A | PromiseLike<A>) | null,
    onFailure?: ((reason: unknown) => B | PromiseLike<B>) | null,
  ): Promise<A | B> & Pick<UpdatePromise<T>, 'update' | 'mistake'>
  /** What the device knew of it already, for those who can't wait a moment. */
  stored?: T
}

export interface Deferred<T> {
  promise: UpdatePromise<T>
  resolve(value: T): void
  reject(reason: unknown): void
}

/**
 * Server data answers more than once: first from the device, then fresh. The first answer settles the promise as usual;
 * later ones reach the callbacks registered with `update`, later failures those registered with `mistake`.
 */
function defer<T>(): Deferred<T> {
  let settle!: (value: T) => void
  let fail!: (reason: unknown) => void
  const promise = new Promise<T>((resolve, reject) => {
    settle = resolve
    fail = reject
  }) as UpdatePromise<T>
  const updates: ((value: T) => void)[] = []
  const mistakes: ((reason: unknown) => void)[] = []
  let answered = false
  let rejected = false

  function register<C extends Callback>(list: C[], callback: C, owner: Owner | undefined) {
    list.push(callback)
    const release = () => promise.release(callback)
    if (owner) owner.run(() => onScopeDispose(release))
    else if (owner === undefined) {
      if (getCurrentScope()) onScopeDispose(release)
      else console.warn('No release scope for callback, potential memory leak')
    }
    return promise
  }

  promise.update = (callback, owner) => register(updates, callback, owner)
  promise.mistake = (callback, owner) => register(mistakes, callback, owner)
  promise.release = callback => {
    for (const list of [updates, mistakes] as Callback[][]) {
      const at = list.indexOf(callback)
      if (at >= 0) list.splice(at, 1)
    }
  }
  promise.then = (onAnswer, onFailure) =>
    Object.assign(Promise.prototype.then.call(promise, onAnswer, onFailure) as never, {
      update: promise.update,
      mistake: promise.mistake,
    })

  return {
    promise,
    resolve(value) {
      if (answered && !rejected) [...updates].forEach(callback => callback(value))
      else {
        answered = true
        settle(value)
      }
    },
    reject(reason) {
      if (answered) [...mistakes].forEach(callback => callback(reason))
      else {
        rejected = true
        fail(reason)
      }
    },
  }
}

/** For whoever expects updates of something that answers just once. */
function once<T>(answer: Promise<T>): UpdatePromise<T> {
  const { promise, resolve, reject } = defer<T>()
  answer.then(resolve, reject)
  return promise
}

export const DeferredWithUpdate = { defer, once }
