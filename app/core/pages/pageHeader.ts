import { lang } from '@/i18n/lang.ts'
import { reactive, readonly } from 'vue'

export interface PageHeaderState {
  /** The untranslated title and what stands under it. */
  keys: { title: string; subTitle: string }
  actionButton: boolean
  /** Already translated; "Send" when empty. */
  actionButtonTitle: string
  /** The button waits until it has ended. */
  customAction: () => unknown
  backButton: boolean
  /** The entry that the page is about, for those who see only the page's title. */
  subject: string
  /** Where the screen has a search of its own: what is searched, and how another word is. */
  search?: { word: string; run(word: string): unknown }
}

const empty = (): PageHeaderState => ({
  keys: { title: '', subTitle: '' },
  actionButton: false,
  actionButtonTitle: '',
  customAction: () => undefined,
  backButton: false,
  subject: '',
})

const state = reactive(empty())

const shown = (key: string) => (key ? lang.t(key, 'header') : '')

/** What the top bar shows. */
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
  setActionButton(show = false, action?: () => unknown, title = '') {
    state.actionButton = show
    state.actionButtonTitle = title
    if (show && action) state.customAction = action
  },
  /** Android has a back button of its own, so the top bar shows one there only when it is forced to. */
  setBackButton(show: boolean, force = false) {
    state.backButton = show && (force || !/android/i.test(navigator.userAgent))
  },
  /** This and the next one come after `setHeader`, which ends those of the former screen. */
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
