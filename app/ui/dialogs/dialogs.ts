import { lazyModule, type Load } from '@/core/pages/lazy.ts'
import { events } from '@/core/events.ts'
import { router } from '@/core/pages/router.ts'
import { restoreFocusLater } from './preserveFocus.ts'
import { defineAsyncComponent, nextTick, shallowReactive, type Component, type InjectionKey } from 'vue'

export interface DialogHandle<Result> {
  /** Resolves with the value that the dialog returns; rejects if it is dismissed. */
  result: Promise<Result>
  dismiss(reason?: string): void
}

export interface OpenDialog {
  id: number
  component: Component
  props: object
  close(result: unknown): void
  dismiss(reason?: string): void
  /** Whether the dialog stays open when another page opens, since it isn't only about the current page. */
  lasts: boolean
  /** Whether closing the dialog would discard something that the user has entered. Set by DialogFrame. */
  isUnsaved?: () => boolean
}

export type DialogOptions = Partial<Pick<OpenDialog, 'lasts'>>

/** Injects the dialog that a component belongs to. */
export const ownDialog: InjectionKey<OpenDialog> = Symbol('own dialog')

/** Whether a dialog contains unsaved input. `useForm()` provides this function for DialogFrame. */
export const hasUnsavedInput: InjectionKey<() => boolean> = Symbol('unsaved')

let count = 0

/** IDs of the dialogs that were opened in the current tick. */
const justOpened = new Set<number>()

/** The open dialogs, the topmost last. */
export const openDialogs = shallowReactive<OpenDialog[]>([])

/** The props of a component, including its listeners. */
type PropsOf<Part> = Part extends new (...args: never) => { $props: infer Props }
  ? Props
  : // For TypeScript, a generic component is a function that also accepts any other props.
    Part extends (props: infer Props, ...others: never) => unknown
    ? { [Name in keyof Props as string extends Name ? never : Name]: Props[Name] }
    : never

/** Type of the value that a component emits with "close", or `never` if it has no such event. */
type ResultOf<Part> = PropsOf<Part> extends { onClose?: (...answer: infer Answer) => unknown } ? Answer[0] : never

const doubleTap = 500

/**
 * Ignores the second click of a double tap. It would open the dialog again while its file is loading, or tap one of its
 * buttons before the user has seen it.
 */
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
 * Opens a component as a dialog. It can be loaded on demand: `() => import('./SomeModal.vue')`. The component uses
 * DialogFrame, and closes itself by emitting "close" with a result, or "dismiss". Callers that don't care about a
 * dismissal don't have to handle the rejection.
 */
export function openDialog<Part extends Component>(
  component: Part | Load<Part>,
  props: PropsOf<Part>,
  { lasts = false }: DialogOptions = {},
): DialogHandle<ResultOf<Part>> {
  const id = ++count
  const opener = document.activeElement
  const leave = () => {
    const at = openDialogs.findIndex(dialog => dialog.id === id)
    if (at >= 0) openDialogs.splice(at, 1)
    // Return the focus to where it was, for users of a keyboard.
    if (opener instanceof HTMLElement && opener !== document.body) {
      void nextTick(() => {
        opener.focus({ preventScroll: true })
        restoreFocusLater(opener)
      })
    }
  }
  let dismiss!: OpenDialog['dismiss']
  const result = new Promise<ResultOf<Part>>((resolve, reject) => {
    const close = (value: unknown) => {
      leave()
      resolve(value as ResultOf<Part>)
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
  // A dialog that is opened in the same tick as a navigation belongs to the next page.
  justOpened.add(id)
  setTimeout(() => justOpened.delete(id))
  ignoreSecondTap()
  return { result, dismiss }
}

/**
 * IDs of the dialogs that were opened together with a navigation, and belong to the next page. All others are dismissed
 * with the page that is left.
 */
let openedForNextPage = new Set<number>()
router.beforeEach(() => {
  openedForNextPage = new Set(justOpened)
})
export function dismissDialogsOfLeftPage() {
  for (const dialog of [...openDialogs])
    if (!dialog.lasts && !openedForNextPage.has(dialog.id)) dialog.dismiss('page left')
}
router.afterEach((to, from, failure) => {
  // Keep the dialogs when the first page opens: on a slow connection, the user may have opened one from the lock screen
  // before.
  const isFirst = !from.matched.length
  if (!failure && !isFirst && to.path !== from.path) dismissDialogsOfLeftPage()
})

events.on('renewing', event => openDialogs.length && event.preventDefault())
events.on('interrupting', event => openDialogs.some(({ isUnsaved }) => isUnsaved?.()) && event.preventDefault())

export const dismissAllDialogs = () => [...openDialogs].forEach(dialog => dialog.dismiss())
