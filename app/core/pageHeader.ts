import { lang } from '@/i18n/lang.ts'
import { reactive, readonly } from 'vue'

export interface PageHeaderState {
  /** The untranslated title and what stands under it. */
  keys: { title: string; subTitle: string }
  actionButton: boolean
  /** Already translated; "Send" when empty. */
  actionButtonTitle: string
  customAction: () => void
  backButton: boolean
}

const empty = (): PageHeaderState => ({
  keys: { title: '', subTitle: '' },
  actionButton: false,
  actionButtonTitle: '',
  customAction: () => undefined,
  backButton: false,
})

const state = reactive(empty())
const storedStates: PageHeaderState[] = []

const shown = (key: string) => (key ? lang.t(key, 'header') : '')
const copy = (from: PageHeaderState): PageHeaderState => ({ ...from, keys: { ...from.keys } })

/** What the top bar shows. Dialogs that take it over store it first and restore it when they close. */
export const pageHeader = {
  state: readonly(state),
  /** The titles follow the language by themselves. */
  get title() {
    return shown(state.keys.title)
  },
  get subTitle() {
    return shown(state.keys.subTitle)
  },
  get actionButtonTitle() {
    return state.actionButtonTitle || lang.t('Send', 'mobileApp')
  },

  setTitles(title: string, subTitle = '') {
    state.keys = { title, subTitle }
  },
  setActionButton(show = false, action?: () => void, title = '') {
    state.actionButton = show
    state.actionButtonTitle = title
    if (show && action) state.customAction = action
  },
  setActionButtonTitle: (title: string) => void (state.actionButtonTitle = title),
  /** Android has a back button of its own, so the top bar shows one there only when it is forced to. */
  setBackButton(show: boolean, force = false) {
    state.backButton = show && (force || !/android/i.test(navigator.userAgent))
  },
  setHeader(title: string, subTitle = '', back = false) {
    pageHeader.setTitles(title, subTitle)
    pageHeader.setActionButton(false)
    pageHeader.setBackButton(back)
  },

  /** How many states are stored now. */
  storeState: () => storedStates.push(copy(state)),
  /** The state of this number, counted from 1, or the last one; false when there is none of that number. */
  restoreState(number = storedStates.length, keep = false): boolean | undefined {
    if (!storedStates.length) return undefined
    const stored = storedStates[number - 1]
    if (!stored) return false
    if (!keep) storedStates.splice(number - 1, 1)
    Object.assign(state, copy(stored))
    return true
  },
}
