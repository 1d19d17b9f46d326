import { lazyModule, type Load } from '@/core/pages/lazy.ts'
import { events } from '@/core/events.ts'
import { router } from '@/core/pages/router.ts'
import { keepFocus } from './keptFocus.ts'
import { defineAsyncComponent, nextTick, shallowReactive, type Component, type InjectionKey } from 'vue'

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
  /** Not only the page below it is concerned: it stays when another one opens. */
  lasts: boolean
  /** What somebody entered would be lost with it. Its frame tells this. */
  isUnsaved?: () => boolean
}

export type DialogOptions = Partial<Pick<OpenDialog, 'lasts'>>

/** The dialog that a component belongs to. */
export const ownDialog: InjectionKey<OpenDialog> = Symbol('own dialog')

/** Whether the form of a dialog holds something that would be lost with it. A form tells this by itself. */
export const unsaved: InjectionKey<() => boolean> = Symbol('unsaved')

let count = 0

/** The ids of those that were opened just now. */
const opening = new Set<number>()

/** The dialogs on the screen, the topmost last. */
export const openDialogs = shallowReactive<OpenDialog[]>([])

/** What a component can be given, its listeners among it. */
type PropsOf<Part> = Part extends new (...args: never) => { $props: infer Props }
  ? Props
  : // A generic component is a function to the type check, and takes whatever else there is.
    Part extends (props: infer Props, ...others: never) => unknown
    ? { [Name in keyof Props as string extends Name ? never : Name]: Props[Name] }
    : never

/** What a component raises "close" with; nothing ever, where it has no such event. */
type AnswerOf<Part> = PropsOf<Part> extends { onClose?: (...answer: infer Answer) => unknown } ? Answer[0] : never

const doubleTap = 500

/** The second half of a double tap would open the dialog again while its file is coming, or answer it unseen. */
function ignoreSecondTap() {
  const ignore = (event: MouseEvent) => {
    if (event.detail < 2) return
    event.preventDefault()
    event.stopPropagation()
  }
  const over = new AbortController()
  window.addEventListener('click', ignore, { capture: true, signal: over.signal })
  setTimeout(() => over.abort(), doubleTap)
}

/**
 * Shows a component as a dialog, or loads it first: `() => import('./SomeModal.vue')`. It ends it by raising "close"
 * with the answer, or "dismiss"; its frame is DialogFrame. A caller that has no use for an ending without an answer
 * need not handle it.
 */
export function openDialog<Part extends Component>(
  component: Part | Load<Part>,
  props: PropsOf<Part>,
  { lasts = false }: DialogOptions = {},
): DialogHandle<AnswerOf<Part>> {
  const id = ++count
  const opener = document.activeElement
  const leave = () => {
    const at = openDialogs.findIndex(dialog => dialog.id === id)
    if (at >= 0) openDialogs.splice(at, 1)
    // Whoever works by keyboard goes on where she was.
    if (opener instanceof HTMLElement && opener !== document.body) {
      void nextTick(() => {
        opener.focus({ preventScroll: true })
        keepFocus(opener)
      })
    }
  }
  let dismiss!: OpenDialog['dismiss']
  const result = new Promise<AnswerOf<Part>>((resolve, reject) => {
    const close = (answer: unknown) => {
      leave()
      resolve(answer as AnswerOf<Part>)
    }
    dismiss = (reason = 'dialog canceled') => {
      leave()
      reject(reason)
    }
    const shown =
      typeof component === 'function' ? defineAsyncComponent(lazyModule(component as Load<Part>)) : component
    openDialogs.push({ id, component: shown, props: props as object, close, dismiss, lasts })
  })
  result.catch(() => undefined)
  // Whoever leads to a page may open a dialog for it in the same breath.
  opening.add(id)
  setTimeout(() => opening.delete(id))
  ignoreSecondTap()
  return { result, dismiss }
}

/** Those that were opened along with the way to the next page: they belong to it. All others go with the page that is left. */
let ahead = new Set<number>()
router.beforeEach(() => {
  ahead = new Set(opening)
})
export function dismissLeft() {
  for (const dialog of [...openDialogs]) if (!dialog.lasts && !ahead.has(dialog.id)) dialog.dismiss('page left')
}
router.afterEach((to, from, failure) => {
  // On a slow line somebody has tapped the lock's buttons before the first page is there.
  const isFirst = !from.matched.length
  if (!failure && !isFirst && to.path !== from.path) dismissLeft()
})

events.on('renewing', event => openDialogs.length && event.preventDefault())
events.on('interrupting', event => openDialogs.some(({ isUnsaved }) => isUnsaved?.()) && event.preventDefault())

export const dismissAllDialogs = () => [...openDialogs].forEach(dialog => dialog.dismiss())
