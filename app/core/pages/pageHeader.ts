import { lang } from '@/i18n/lang.ts'
import { reactive, readonly } from 'vue'

export interface PageHeaderState {
  /** Translated texts or names. Set them in a `watchEffect`, so that they change with the language. */
  titles: { title: string; subTitle: string }
  actionButton: boolean
  /** Translated label of the action button. If empty, the button says "Send". */
  actionButtonTitle: string
  /** Called when the user presses the action button, which is busy until the returned promise settles. */
  customAction: () => unknown
  backButton: boolean
  /** Name of the entry on this page. The document title shows it, and the message about a rejected comment. */
  subject: string
  /** Set if the page has its own search: the current search term, and how to search for another one. */
  search?: { word: string; run(word: string): unknown }
}

const initialState = (): PageHeaderState => ({
  titles: { title: '', subTitle: '' },
  actionButton: false,
  actionButtonTitle: '',
  customAction: () => undefined,
  backButton: false,
  subject: '',
})

const state = reactive(initialState())

/** The content of the top bar. */
export const pageHeader = {
  state: readonly(state),
  get title() {
    return state.titles.title
  },
  get subTitle() {
    return state.titles.subTitle
  },
  get actionButtonTitle() {
    return state.actionButtonTitle || lang.t('Send', 'mobileApp')
  },

  setTitles(title: string, subTitle = '') {
    state.titles = { title, subTitle }
  },
  setActionButton(show = false, action?: () => unknown, title = '') {
    state.actionButton = show
    state.actionButtonTitle = title
    if (show && action) state.customAction = action
  },
  /** Android has its own back button, so the top bar shows one there only with `force`. */
  setBackButton(show: boolean, force = false) {
    state.backButton = show && (force || !/android/i.test(navigator.userAgent))
  },
  /** Call `setSubject` and `setSearch` after `setHeader`, which resets both. */
  setSubject(name = '') {
    state.subject = name
  },
  setSearch(search: PageHeaderState['search']) {
    state.search = search
  },
  setHeader(title: string, subTitle = '', back = false) {
    pageHeader.setTitles(title, subTitle)
    pageHeader.setSubject()
    pageHeader.setSearch(undefined)
    pageHeader.setActionButton(false)
    pageHeader.setBackButton(back)
  },
}
