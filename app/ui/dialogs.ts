import { nextTick, shallowReactive, type Component, type InjectionKey } from 'vue'

export interface DialogHandle<Result> {
  /** Settles with the answer; rejected when the dialog ends without one. */
  result: Promise<Result>
  dismiss(reason?: string): void
}

export interface OpenDialog {
  id: number
  component: Component
  props: object
  close(answer: unknown): void
  dismiss(reason?: string): void
}

/** Whether the form of a dialog holds something that would be lost with it. A form tells this by itself. */
export const unsaved: InjectionKey<() => boolean> = Symbol('unsaved')

let count = 0

/** The dialogs on the screen, the topmost last. */
export const openDialogs = shallowReactive<OpenDialog[]>([])

/**
 * Shows a component as a dialog. It ends it by raising "close" with the answer, or "dismiss"; its frame is DialogFrame.
 * A caller that has no use for an ending without an answer need not handle it.
 */
export function openDialog<Result>(component: Component, props: object = {}): DialogHandle<Result> {
  const id = ++count
  const opener = document.activeElement
  const leave = () => {
    const at = openDialogs.findIndex(dialog => dialog.id === id)
    if (at >= 0) openDialogs.splice(at, 1)
    // Whoever works by keyboard goes on where she was.
    if (opener instanceof HTMLElement) void nextTick(() => opener.focus({ preventScroll: true }))
  }
  let dismiss!: DialogHandle<Result>['dismiss']
  const result = new Promise<Result>((resolve, reject) => {
    const close = (answer: Result) => {
      leave()
      resolve(answer)
    }
    dismiss = (reason = 'dialog canceled') => {
      leave()
      reject(reason)
    }
    openDialogs.push({ id, component, props, close: close as OpenDialog['close'], dismiss })
  })
  result.catch(() => undefined)
  return { result, dismiss }
}

export const dismissAllDialogs = () => [...openDialogs].forEach(dialog => dialog.dismiss())
