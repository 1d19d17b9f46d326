import '@/core/pages/scrollStorage.ts'
import { lazyComponent, lazyModule, loadModule } from '@/core/pages/lazy.ts'
import 'quasar/dist/quasar.css'
import './ui/theme.css'

import { ajax } from '@/core/requests/ajax.ts'
import { handleAppLinks } from '@/core/links/appLinks.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { announcePageChanges } from '@/core/pages/pageFocus.ts'
import { appOS, editionLogo } from '@/core/environment.ts'
import { drafts } from '@/core/session/serverDrafts.ts'
import { events } from '@/core/events.ts'
import { language } from '@/core/session/language.ts'
import { loginProcess } from '@/core/requests/loginProcess.ts'
import { checkStorage } from '@/core/store/localStorageCache.ts'
import { initSavedItems } from '@/core/notifications/memorized.ts'
import { initNotifications } from '@/core/notifications/notifications.ts'
import { initPush, interceptReregisterPush } from '@/core/notifications/pushService.ts'
import { currentGlobals, quorlGlobals } from '@/core/org/quorlGlobals.ts'
import { newVersion } from '@/core/session/newVersion.ts'
import { openEarlyAddress, router } from '@/core/pages/router.ts'
import { smartTagCode } from '@/core/org/smartTags.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import { relativeTime } from '@/core/time/relativeTime.ts'
import { followToday } from '@/core/timeZones/today.ts'
import { user } from '@/core/session/user.ts'
import { whenIdle } from '@/core/whenIdle.ts'
import { maintainSession } from '@/core/session/maintainSession.ts'
import { interceptLoggedOut } from '@/account/interceptLoggedOut.ts'
import { watchAutoLogout } from '@/account/autoLogout.ts'
import { reportOtherUser } from '@/account/reportOtherUser.ts'
import { offerDeviceApproval } from '@/account/lockedQuorls.ts'
import { settingsEntries } from '@/account/settingsEntries.ts'
import { pinCheck } from '@/account/pin/pinCheck.ts'
import { analyticsEntry } from '@/analytics/menuEntry.ts'
import { onResume } from '@/device/lifecycle.ts'
import { untilServiceWorkerControls, startServiceWorker } from '@/device/serviceWorker.ts'
import { ownTags } from '@/device/webNfc.ts'
import { liveCatalog } from '@/i18n/catalog.ts'
import { catalogLoader } from '@/i18n/catalogLoader.ts'
import { prefetchNotifiedEntries } from '@/entries/prefetch.ts'
import { hitDetails } from '@/entries/search/hitDetails.ts'
import { prefetchMeterReadings, checklistReadingWarning } from '@/operations/assets/assets.ts'
import { pmsSettings } from '@/operations/pms/pmsSettings.ts'
import { canReadMoments } from '@/posts/moments/momentQuorls.ts'
import { articleDraftIntents, articleIntents } from '@/posts/handbook/form/articleIntents.ts'
import { postDraftIntents, postIntents } from '@/posts/form/postIntents.ts'
import { postOffers } from '@/posts/postOffers.ts'
import { appointmentOffers } from '@/tasks/calendar/appointmentOffers.ts'
import { chooseAsset } from '@/tasks/checklists/editor/chooseAsset.ts'
import { meters } from '@/tasks/checklists/meters.ts'
import { appointmentDraftIntents, taskDraftIntents, taskIntents } from '@/tasks/form/taskIntents.ts'
import { roomState } from '@/tasks/roomState.ts'
import { prefetchFormTrees, taskOffers } from '@/tasks/taskOffers.ts'
import { createOffers } from '@/ui/create/createOffers.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { richTextInput } from '@/ui/inputs/richTextInput.ts'
import { libraryIcon } from '@/ui/libraryIcons.ts'
import { momentsStream } from '@/ui/layout/momentsStream.ts'
import { addedTools } from '@/ui/layout/sideMenu.ts'
import { setQuorlColorCss, setQuorlCss } from '@/ui/layout/quorlStyle.ts'
import { questAsset } from '@api/operations/assets.ts'
import { Quasar } from 'quasar'
import { createApp, watch } from 'vue'
import App from './App.vue'
import { installRoutes } from './routes.ts'
import { anchorScrollPosition } from './ui/layout/scrollAnchoring.ts'
import { preserveFocus } from './ui/dialogs/preserveFocus.ts'
import { guardSecondTaps } from './ui/doubleTaps.ts'
import { showIconTooltips } from './ui/iconTooltips.ts'
import { followPhoneTextSize } from './ui/textScale.ts'
import { showUncaughtError, showUncaughtErrors } from './ui/dialogs/uncaughtErrors.ts'

// Start the app. These functions have to be called in this order.
showUncaughtErrors()
guardSecondTaps()
preserveFocus()
showIconTooltips()
followPhoneTextSize()
anchorScrollPosition()

// Set the language of the stored session, or else that of the device.
language.resetLanguage()
const stored = user.getSettings().user
if (stored) {
  language.initLanguage(stored)
  // Load the first screens while the session is restored.
  void import('@/ui/layout/TopBar.vue')
  void import('@/ui/layout/SideMenu.vue')
  void import('@/entries/home/HomeCtrl.vue')
}
await language.updateCurrentLanguage()
// After the language is loaded, so that the warning is translated.
checkStorage()

// Handle responses that concern the whole app: the session has ended, or push messages need a new registration.
const loadStep = lazyModule(() => import('./entries/firstSteps/RequiredStep.vue'))
ajax.interceptors.push(interceptLoggedOut(loadStep), interceptReregisterPush)

// Apply the hotel's colour, styles and language.
document.querySelector('link[rel=icon]')?.setAttribute('href', editionLogo)
watch(currentGlobals, globals => setQuorlColorCss(globals?.color), { immediate: true })
events.on('loginComplete', () => setQuorlCss(user.get()!.ID))
watch(currentGlobals, () => user.get() && language.followSession(user.get()!))
// Send the stored session ID, so that signed-in users get their own hotel's settings from the first render on.
ajax.setSI(user.getSettings().sessionID ?? null)
void quorlGlobals.refresh()
events.on('authComplete', quorlGlobals.ready)
events.once('loginComplete', () => events.on('language_changed', () => void quorlGlobals.refresh()))

// Keep the session up to date: reload if another user signs in in another tab, and offer to request approval of this
// device.
maintainSession()
events.on('userChanged', reportOtherUser)
events.on('quorlsLocked', offerDeviceApproval)
// Delay before the whole app is cached, in milliseconds. Caching takes seconds on an old phone, and must not delay the
// first taps.
const cacheDelayMs = 10_000
async function cacheApp() {
  await startServiceWorker()
  // Cache the catalog of texts, too. The service worker caches only what it delivers, and this catalog was loaded
  // before it started.
  await untilServiceWorkerControls()
  await fetch(catalogLoader.addressOf(liveCatalog.value.id))
}
events.once('loginComplete', () => setTimeout(() => void cacheApp().catch(() => undefined), cacheDelayMs))
// Load the dialog that reports a lost connection in advance: it can't be loaded offline, and not every browser caches
// it.
events.on('authComplete', () => void whenIdle(() => import('@/ui/dialogs/ConfirmModal.vue').catch(() => undefined)))
onResume(() => events.emit('resumeApp', { forced: false }))
followToday()
// Formatting the first relative time is slow on old phones. Do it now, so that no tap waits for it.
events.once('loginComplete', () => void whenIdle(() => relativeTime(0, 'day')))
initNotifications()
prefetchNotifiedEntries()
initPush()
handleAppLinks()
ownTags.codeOf = smartTagCode
initSavedItems()
events.once('loginComplete', () => void whenIdle(() => drafts.ready().catch(() => undefined)))
// Prefetch the trees of types and locations for the forms: the first repair order of the day may be written offline.
events.once('loginComplete', () => void whenIdle(() => prefetchFormTrees().catch(() => undefined)))
// Send changes and drafts that were queued offline, whatever page is open. If loading the code for this fails, it is
// retried.
void loginProcess.then(() =>
  whenIdle(() => {
    void loadModule(() => import('@/tasks/offlineQueues.ts')).then(({ startOfflineQueues }) => startOfflineQueues())
    void loadModule(() => import('@/entries/restoreDrafts.ts')).then(({ restoreUnsentEntries }) =>
      restoreUnsentEntries(),
    )
  }),
)

// Set up the automatic sign-out and the PIN lock for shared devices.
watchAutoLogout(() => import('@/tasks/offlineQueues.ts').then(({ flushOfflineQueues }) => flushOfflineQueues()))
events.on('sessionRestored', pinCheck.runRestored)
events.on('loginComplete', () => void whenIdle(pinCheck.prepare))
onResume(pinCheck.run)

// Inject the rich text editor, which forms described by the server may contain.
richTextInput.value = lazyComponent(() => import('@/entries/richText/RichTextField.vue'))
// Inject the status badges that tasks have in search results.
hitDetails.value = lazyComponent(() => import('@/tasks/HitBadges.vue'))
// Inject the room's status, which repairs and guest requests show.
roomState.value = lazyComponent(() => import('@/operations/RoomState.vue'))

// Inject what checklists need to ask for the meter reading of an asset.
chooseAsset.value = async quorlID => {
  const dialog = openDialog(() => import('@/operations/assets/SelectAssetModal.vue'), { quorlID })
  const { asset } = await dialog.result.catch(() => ({ asset: null }))
  return asset ? questAsset(asset) : undefined
}
meters.value = { prepare: prefetchMeterReadings, plausibilityError: checklistReadingWarning }

momentsStream.value = {
  component: lazyComponent(() => import('@/posts/moments/MomentsStream.vue')),
  canRead: canReadMoments,
}

settingsEntries.push(pmsSettings)
addedTools.push(analyticsEntry)

// Register the forms for new entries. They are opened from a "+" menu, or by an intent of another page.
createOffers.push(
  () => taskOffers(),
  () => appointmentOffers(),
  () => postOffers(),
)
const formListeners = [
  taskIntents,
  taskDraftIntents,
  appointmentDraftIntents,
  postIntents,
  postDraftIntents,
  articleIntents,
  articleDraftIntents,
]
formListeners.forEach(listener => stavoraIntent.addListener(listener))

// Start the navigation. The first route restores the session.
installRoutes()
appHistory.install()
openEarlyAddress()
announcePageChanges()
if (import.meta.env.PROD && appOS === 'browserapp') newVersion.follow()
const app = createApp(App)
  .use(Quasar, { config: { lang: { noHtmlAttrs: true } } })
  .use(router)
app.config.globalProperties.$q.iconMapFn = libraryIcon
app.config.errorHandler = error => showUncaughtError(error)
app.mount('#app')
