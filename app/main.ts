import '@/core/pages/scrollPlaces.ts'
import { lazyComponent, lazyModule, partOf } from '@/core/pages/lazy.ts'
import 'quasar/dist/quasar.css'
import './ui/theme.css'

import { ajax } from '@/core/requests/ajax.ts'
import { followLinks } from '@/core/links/appLinks.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { followArrivals } from '@/core/pages/arrival.ts'
import { appOS, editionLogo } from '@/core/environment.ts'
import { drafts } from '@/core/waiting/drafts.ts'
import { events } from '@/core/events.ts'
import { language } from '@/core/session/language.ts'
import { loginProcess } from '@/core/requests/loginProcess.ts'
import { checkStorage } from '@/core/store/localStorageCache.ts'
import { followMemorized } from '@/core/notices/memorized.ts'
import { followNotifications } from '@/core/notices/notifications.ts'
import { followPush, interceptReregisterPush } from '@/core/notices/pushService.ts'
import { currentGlobals, quorlGlobals } from '@/core/house/quorlGlobals.ts'
import { newVersion } from '@/core/session/newVersion.ts'
import { hearEarlyAddresses, router } from '@/core/pages/router.ts'
import { smartTagCode } from '@/core/house/smartTags.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import { relativeTime } from '@/core/time/relativeTime.ts'
import { followToday } from '@/core/timeZones/today.ts'
import { user } from '@/core/session/user.ts'
import { whenIdle } from '@/core/whenIdle.ts'
import { keepSession } from '@/core/session/sessionUpkeep.ts'
import { interceptLoggedOut } from '@/account/interceptLoggedOut.ts'
import { watchAutoLogout } from '@/account/autoLogout.ts'
import { askAboutOtherUser } from '@/account/otherUser.ts'
import { showLockedQuorls } from '@/account/lockedQuorls.ts'
import { settingsEntries } from '@/account/settingsEntries.ts'
import { pinCheck } from '@/account/pin/pinCheck.ts'
import { analyticsEntry } from '@/analytics/menuEntry.ts'
import { resumes } from '@/device/lifecycle.ts'
import { serviceWorkerControls, startServiceWorker } from '@/device/serviceWorker.ts'
import { ownTags } from '@/device/webNfc.ts'
import { liveCatalog } from '@/i18n/catalog.ts'
import { catalogLoader } from '@/i18n/catalogLoader.ts'
import { followNews } from '@/entries/readAhead.ts'
import { hitMarks } from '@/entries/search/hitMarks.ts'
import { keepReadingsOf, oddityInChecklist } from '@/operations/assets/assets.ts'
import { pmsSettings } from '@/operations/pms/pmsSettings.ts'
import { canReadMoments } from '@/posts/moments/momentPlaces.ts'
import { articleDraftIntents, articleIntents } from '@/posts/handbook/form/articleIntents.ts'
import { postDraftIntents, postIntents } from '@/posts/form/postIntents.ts'
import { postOffers } from '@/posts/postOffers.ts'
import { appointmentOffers } from '@/tasks/calendar/appointmentOffers.ts'
import { assetChoice } from '@/tasks/checklists/editor/assetChoice.ts'
import { meters } from '@/tasks/checklists/meters.ts'
import { appointmentDraftIntents, taskDraftIntents, taskIntents } from '@/tasks/form/taskIntents.ts'
import { roomState } from '@/tasks/roomState.ts'
import { readFormTrees, taskOffers } from '@/tasks/taskOffers.ts'
import { createOffers } from '@/ui/create/createOffers.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { richTextInput } from '@/ui/inputs/richTextInput.ts'
import { libraryIcon } from '@/ui/libraryIcons.ts'
import { momentsStream } from '@/ui/frame/momentsStream.ts'
import { addedTools } from '@/ui/frame/sideMenu.ts'
import { setQuorlColorCss, setQuorlCss } from '@/ui/frame/quorlStyle.ts'
import { questAsset } from '@api/operations/assets.ts'
import { Quasar } from 'quasar'
import { createApp, watch } from 'vue'
import App from './App.vue'
import { installRoutes } from './routes.ts'
import { holdPlace } from './ui/frame/heldPlace.ts'
import { followFocus } from './ui/dialogs/keptFocus.ts'
import { guardSecondTaps } from './ui/secondTaps.ts'
import { nameSigns } from './ui/signNames.ts'
import { followPhoneTextSize } from './ui/textScale.ts'
import { showUncaughtError, showUncaughtErrors } from './ui/dialogs/uncaughtErrors.ts'

// The whole start of the app, in order.
showUncaughtErrors()
checkStorage()
guardSecondTaps()
followFocus()
nameSigns()
followPhoneTextSize()
holdPlace()

// The language: of the session that the device keeps, or of the device itself.
language.resetLanguage()
const stored = user.getSettings().user
if (stored) {
  language.initLanguage(stored)
  // The first screens are on their way while the session is put together.
  void import('@/ui/frame/TopBar.vue')
  void import('@/ui/frame/SideMenu.vue')
  void import('@/entries/home/HomeCtrl.vue')
}
await language.updateCurrentLanguage()

// What answers of the server mean for the whole app.
const loadStep = lazyModule(() => import('./entries/firstSteps/RequiredStep.vue'))
ajax.interceptors.push(interceptLoggedOut(loadStep), interceptReregisterPush)

// The quorl's colour, and its words and settings again in every new language.
document.querySelector('link[rel=icon]')?.setAttribute('href', editionLogo)
watch(currentGlobals, globals => setQuorlColorCss(globals?.color), { immediate: true })
events.on('loginComplete', () => setQuorlCss(user.get()!.ID))
watch(currentGlobals, () => user.get() && language.followSession(user.get()!))
// Whoever is signed in sees those of her own, from the first picture on.
ajax.setSI(user.getSettings().sessionID ?? null)
void quorlGlobals.refresh()
events.on('authComplete', quorlGlobals.ready)
events.once('loginComplete', () => events.on('language_changed', () => void quorlGlobals.refresh()))

// The session: other tabs, changed data, the daily report.
keepSession()
events.on('userChanged', askAboutOtherUser)
events.on('quorlsLocked', showLockedQuorls)
// To keep the whole app takes an old phone seconds, and the first taps shall not wait for it.
const firstTaps = 10_000
async function keepApp() {
  await startServiceWorker()
  // It keeps the languages that it hands out, and this one came before it.
  await serviceWorkerControls()
  await fetch(catalogLoader.addressOf(liveCatalog.value.id))
}
events.once('loginComplete', () => setTimeout(() => void keepApp().catch(() => undefined), firstTaps))
// What tells of a lost connection has to be here before it is lost, also where the browser keeps nothing.
events.on('authComplete', () => void whenIdle(() => import('@/ui/dialogs/ConfirmModal.vue').catch(() => undefined)))
resumes(() => events.emit('resumeApp', { forced: false }))
followToday()
// The first text of a time takes an old phone long: no tap shall wait for that.
events.once('loginComplete', () => void whenIdle(() => relativeTime(0, 'day')))
followNotifications()
followNews()
followPush()
followLinks()
ownTags.codeOf = smartTagCode
followMemorized()
events.once('loginComplete', () => void whenIdle(() => drafts.ready().catch(() => undefined)))
// The first repair order of the day may be written where there is no network.
events.once('loginComplete', () => void whenIdle(() => readFormTrees().catch(() => undefined)))
// What was done without a connection goes out, whatever screen is open. A file that gets lost comes later.
void loginProcess.then(() =>
  whenIdle(() => {
    void partOf(() => import('@/tasks/startRounds.ts')).then(({ startRounds }) => startRounds())
    void partOf(() => import('@/entries/startForms.ts')).then(({ startForms }) => startForms())
  }),
)

// Devices that go from hand to hand: the end of a forgotten session, and the lock.
watchAutoLogout(() => import('@/tasks/startRounds.ts').then(({ endRounds }) => endRounds()))
events.on('sessionRestored', pinCheck.runRestored)
events.on('loginComplete', () => void whenIdle(pinCheck.prepare))
resumes(pinCheck.run)

// Forms that the server describes hold texts with markup, too.
richTextInput.value = lazyComponent(() => import('@/entries/richText/RichTextField.vue'))
// The search finds tasks, too, and says how far each has come.
hitMarks.value = lazyComponent(() => import('@/tasks/HitMarks.vue'))
// Whoever goes to a room for a repair or a guest wants to know how it is.
roomState.value = lazyComponent(() => import('@/operations/RoomState.vue'))

// A checklist asks for what the meter of a machine shows.
assetChoice.value = async quorlID => {
  const dialog = openDialog(() => import('@/operations/assets/SelectAssetModal.vue'), { quorlID })
  const { asset } = await dialog.result.catch(() => ({ asset: null }))
  return asset ? questAsset(asset) : undefined
}
meters.value = { prepare: keepReadingsOf, oddity: oddityInChecklist }

momentsStream.value = {
  component: lazyComponent(() => import('@/posts/moments/MomentsStream.vue')),
  canRead: canReadMoments,
}

settingsEntries.push(pmsSettings)
addedTools.push(analyticsEntry)

// Who wants an entry written, from a "+" or from another screen, is led to its form.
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

// The screens. The first route restores the session.
installRoutes()
appHistory.install()
hearEarlyAddresses()
followArrivals()
if (import.meta.env.PROD && appOS === 'browserapp') newVersion.follow()
const app = createApp(App)
  .use(Quasar, { config: { lang: { noHtmlAttrs: true } } })
  .use(router)
app.config.globalProperties.$q.iconMapFn = libraryIcon
app.config.errorHandler = error => showUncaughtError(error)
app.mount('#app')
