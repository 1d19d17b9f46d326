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

const doubleTapMs = 500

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
  const listening = new AbortController()
  window.addEventListener('click', ignore, { capture: true, signal: listening.signal })
  setTimeout(() => listening.abort(), doubleTapMs)
}

function removeDialog(id: number) {
  const index = openDialogs.findIndex(dialog => dialog.id === id)
  if (index >= 0) openDialogs.splice(index, 1)
}

/** Returns the focus to where it was before the dialog opened, for users of a keyboard. */
function returnFocus(opener: Element | null) {
  if (!(opener instanceof HTMLElement) || opener === document.body) return
  void nextTick(() => {
    opener.focus({ preventScroll: true })
    restoreFocusLater(opener)
  })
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
  function leave() {
    removeDialog(id)
    returnFocus(opener)
  }
  let close!: OpenDialog['close']
  let dismiss!: OpenDialog['dismiss']
  const result = new Promise<ResultOf<Part>>((resolve, reject) => {
    close = value => {
      leave()
      resolve(value as ResultOf<Part>)
    }
    dismiss = (reason = 'dialog canceled') => {
      leave()
      reject(reason)
    }
  })
  result.catch(() => undefined)

  const isLoadedOnDemand = typeof component === 'function'
  const shownComponent = isLoadedOnDemand ? defineAsyncComponent(lazyModule(component as Load<Part>)) : component
  openDialogs.push({ id, component: shownComponent, props: props as object, close, dismiss, lasts })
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
  for (const dialog of [...openDialogs]) {
    const stays = dialog.lasts || openedForNextPage.has(dialog.id)
    if (!stays) dialog.dismiss('page left')
  }
}
router.afterEach((to, from, failure) => {
  // Keep the dialogs when the first page opens: on a slow connection, the user may have opened one from the lock screen
  // before.
  const isFirstPage = !from.matched.length
  if (!failure && !isFirstPage && to.path !== from.path) dismissDialogsOfLeftPage()
})

events.on('renewing', event => {
  if (openDialogs.length) event.preventDefault()
})
events.on('interrupting', event => {
  if (openDialogs.some(({ isUnsaved }) => isUnsaved?.())) event.preventDefault()
})

export function dismissAllDialogs() {
  // Copy the list, since each dialog removes itself from it.
  for (const dialog of [...openDialogs]) dialog.dismiss()
}
