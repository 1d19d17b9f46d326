import { afterPaint } from '@/core/afterPaint.ts'
import { rights } from '@/core/house/rights.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { lazyModule } from '@/core/pages/lazy.ts'
import { addressOfAction } from '@/core/links/openActivity.ts'
import { router } from '@/core/pages/router.ts'
import { autoLogin } from '@/core/session/autoLogin.ts'
import { user } from '@/core/session/user.ts'
import { mayInQuorl, worksQuorls } from '@/operations/flavours.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { Area } from '@api/house/entryTypes.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { NavigationGuard, RouteLocationNormalized, RouteRecordRaw } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /** A changed query is told to the screen; otherwise the screen is made anew. */
    keeps?: boolean
    /** The screen stands alone, without top bar and menu, and needs no session. */
    open?: boolean
  }
}

/** The file of a screen. What it asks for besides its address, the table has to give. */
type Screen<Props = object> = () => Promise<{ default: new () => { $props: Props } }>

const later = () => import('@/ui/frame/LaterCtrl.vue')
const postList = () => import('@/posts/PostListScreen.vue')
const postDetail = () => import('@/posts/PostDetail.vue')
const postForm = () => import('@/posts/form/PostFormScreen.vue')
const articleForm = () => import('@/posts/handbook/form/ArticleFormCtrl.vue')
const taskList = () => import('@/tasks/list/TaskListScreen.vue')
const taskDetail = () => import('@/tasks/detail/TasksDetailCtrl.vue')
const taskForm = () => import('@/tasks/form/TasksCreateCtrl.vue')
const appointmentForm = () => import('@/tasks/calendar/form/EventCreateCtrl.vue')
const workList = () => import('@/operations/WorkListScreen.vue')
const workDetail = () => import('@/operations/detail/WorkDetailScreen.vue')
const dayOverview = () => import('@/operations/overview/HousekeepingCtrl.vue')
const assetDetail = () => import('@/operations/assets/assetDetailCtrl.vue')
const assetForm = () => import('@/operations/assets/FormCtrl.vue')
const tag = () => import('@/operations/tags/MobileTagsCtrl.vue')
const login = () => import('@/account/LoginCtrl.vue')

/** Restores the session if there is one; whoever has none signs in first and lands here afterwards. */
const needsSession: NavigationGuard = async to => {
  if (user.isLoggedIn() || (await autoLogin.run())) return true
  appHistory.setStartupUrl(to.fullPath)
  const { error, username } = to.query
  return { path: '/', query: { error, username }, replace: true }
}

/** The menu closes: then a whole list may take its time. An entry is drawn in steps by itself. */
const showsTapFirst: NavigationGuard = async (_to, from) => {
  if (from.matched.length && !appHistory.isStepping()) await afterPaint()
}

/** Whoever oversees the rooms begins with all of them. Links to her own work say more than this address. */
const overviewFirst: NavigationGuard = async ({ query }) => {
  if (Object.keys(query).length) return true
  await rights.ready().catch(() => undefined)
  const oversees = worksQuorls('housekeeping').some(({ ID }) =>
    mayInQuorl('housekeeping', ID, 'manage', 'administrate'),
  )
  return oversees ? { path: '/housekeeping/overview', replace: true } : true
}

/** Which hotel somebody oversees is known only then. */
const knowsRights: NavigationGuard = async () => void (await rights.ready().catch(() => undefined))

const startsWithSession: NavigationGuard = async () => {
  if (user.isLoggedIn()) return { path: '/home', replace: true }
  return !(await autoLogin.run()) || { path: appHistory.getStartupUrl(), replace: true }
}

/** Whoever begins with one of these addresses is led back to it, should it still be required of her. */
const isKnown: NavigationGuard = () => Boolean(user.get()) || { path: '/', replace: true }

/** A step like any other, so that unsaved input is asked about first. It never ends: the page is loaded anew. */
const logsOut: NavigationGuard = async () => ((await user.setLoggedOut()) ? new Promise<never>(() => {}) : '/')

/** Links in mails, and what a sleeping phone was told of, name an entry by the number of its notification. */
const forwards: NavigationGuard = async to => {
  try {
    const { path, query } = router.resolve((await addressOfAction(String(to.params.actionID))) ?? '/home')
    return { path, query, replace: true }
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return { path: '/home', replace: true }
  }
}

const screen = <Props extends object>(
  path: string,
  component: Screen<Props>,
  keeps = false,
  ...[props]: object extends Props ? [] : [props: Props]
): RouteRecordRaw => ({
  path,
  props: props ?? false,
  component: lazyModule(component),
  beforeEnter: keeps ? [needsSession, showsTapFirst] : needsSession,
  meta: { keeps },
})
const openScreen = (path: string, component: Screen): RouteRecordRaw => ({
  path,
  component: lazyModule(component),
  meta: { open: true },
})

const overview = (path: string, flavour: Flavour): RouteRecordRaw => ({
  ...screen(path, dayOverview, true, { flavour }),
  beforeEnter: [needsSession, knowsRights, showsTapFirst],
})

/** Where the lists and entries of each area open. */
const ofAreas: Record<Area, RouteRecordRaw[]> = {
  handover: [
    screen('/handovers', postList, true, { kind: 'handover' }),
    screen('/handovers/create/:quorlID', postForm, false, { kind: 'handover' }),
    screen('/handovers/edit/:id', postForm, false, { kind: 'handover' }),
    screen('/handover/detail/:ID', () => import('@/posts/HandoverDetailCtrl.vue')),
    screen('/handover/detail/:ID/chat', () => import('@/posts/handover/HandoverChatCtrl.vue')),
  ],
  news: [
    screen('/news', postList, true, { kind: 'news' }),
    screen('/news/create/:quorlID', postForm, false, { kind: 'news' }),
    screen('/news/edit/:id', postForm, false, { kind: 'news' }),
    screen('/news/detail/:ID', postDetail, false, { kind: 'news' }),
  ],
  idea: [
    screen('/ideas', postList, true, { kind: 'idea' }),
    screen('/ideas/create/:quorlID', postForm, false, { kind: 'idea' }),
    screen('/ideas/edit/:id', postForm, false, { kind: 'idea' }),
    screen('/ideas/detail/:id', postDetail, false, { kind: 'idea' }),
  ],
  article: [
    screen('/handbooks', () => import('@/posts/handbook/HandbooksCtrl.vue'), true),
    screen('/handbooks/create/:quorlID', articleForm),
    screen('/handbooks/edit/:articleID', articleForm),
    screen('/handbooks/detail/:id', () => import('@/posts/handbook/HandbooksDetailCtrl.vue')),
  ],
  task: [
    screen('/tasks', taskList, true, { kind: 'task' }),
    screen('/tasks/detail/:taskID/:dayID', taskDetail),
    screen('/tasks/create/:quorlID', taskForm),
    screen('/tasks/create/:quorlID/roomLocation/:roomLocation', taskForm),
    screen('/tasks/edit/:taskID/:dayID/:editMode?', taskForm),
    screen('/walk/create/:quorlID', taskForm),
    screen('/walk/edit/:taskID/:dayID/:editMode?', taskForm),
    screen('/walk/setup/:taskID/:dayID/:editMode?', () => import('@/tasks/detail/WalkSetupCtrl.vue')),
  ],
  calendar: [
    screen('/calendar', () => import('@/tasks/calendar/CalendarCtrl.vue'), true),
    screen('/calendar/detail/:taskID/:dayID', () => import('@/tasks/calendar/EventDetailCtrl.vue')),
    screen('/calendar/createApp/:quorlID', appointmentForm),
    screen('/calendar/edit/:taskID/:dayID/:editMode?', appointmentForm),
  ],
  repair: [
    screen('/repair', taskList, true, { kind: 'repair' }),
    screen('/repair/detail/:taskID/:dayID', taskDetail),
    screen('/repair/create/:quorlID/:type/:locationID?', taskForm),
    screen('/repair/edit/:taskID/:dayID/:type/:editMode?', taskForm),
  ],
  guest: [
    screen('/guest', taskList, true, { kind: 'guest' }),
    screen('/guest/detail/:taskID/:dayID', taskDetail),
    screen('/guest/create/:quorlID/:type/:locationID?', taskForm),
    screen('/guest/edit/:taskID/:dayID/:type/:editMode?', taskForm),
  ],
  housekeeping: [
    {
      ...screen('/housekeeping', workList, true, { flavour: 'housekeeping' }),
      beforeEnter: [needsSession, overviewFirst, showsTapFirst],
    },
    screen('/housekeeping/detail/:id', workDetail, true, { flavour: 'housekeeping' }),
    overview('/housekeeping/overview', 'housekeeping'),
    screen('/minibar/config/:quorlID', () => import('@/operations/minibar/MinibarConfigListCtrl.vue')),
    screen('/minibar/:unitID', () => import('@/operations/minibar/MinibarCtrl.vue')),
  ],
  asset: [
    screen('/assets', () => import('@/operations/assets/assetManagementCtrl.vue'), true),
    screen('/assets/detail/:ID', assetDetail),
    screen('/assets/create/:quorlID', assetForm),
    screen('/assets/edit/:assetID', assetForm),
    screen('/assets/copy/:assetID/:copy', assetForm),
    screen('/assets/replace/:assetID/:replace', assetForm),
    screen('/assets/measurement/:ID', assetDetail),
  ],
  ppm: [
    screen('/ppm', workList, true, { flavour: 'ppm' }),
    screen('/ppm/detail/:id', workDetail, true, { flavour: 'ppm' }),
    overview('/ppm/overview', 'ppm'),
  ],
  tool: [
    screen('/tmTool/:toolName', () => import('@/tasks/TmToolsCtrl.vue'), true),
    screen('/tmTool/:toolName/detail/:taskID/:dayID', taskDetail),
    screen('/tmTool/:toolName/create/:quorlID/:locationID?', taskForm),
    screen('/tmTool/:toolName/edit/:taskID/:dayID/:editMode?', taskForm),
  ],
  moment: [screen('/moments', () => import('@/posts/moments/momentsCtrl.vue'), true)],
  report: [
    screen('/reports', () => import('@/analytics/reports/ReportManagementCtrl.vue'), true),
    screen('/reports/detail/:ID', () => import('@/analytics/reports/ReportDetailCtrl.vue')),
  ],
  user: [
    screen('/user', () => import('@/account/members/UsersCtrl.vue'), true),
    screen('/user/detail/:id?', () => import('@/account/members/UserCtrl.vue'), true),
  ],
}

const routes: RouteRecordRaw[] = [
  { ...openScreen('/', login), beforeEnter: startsWithSession },
  { ...openScreen('/login', login), beforeEnter: startsWithSession },
  { ...openScreen('/logout', login), beforeEnter: logsOut },
  openScreen('/user/forgotPWD', () => import('@/account/ForgotPWDCtrl.vue')),
  openScreen('/newVersion', () => import('@/account/NewVersionCtrl.vue')),
  {
    ...openScreen('/importantSettings', () => import('@/entries/firstSteps/ImportantSettingsCtrl.vue')),
    beforeEnter: isKnown,
  },
  { ...openScreen('/reconfirmPrivacy', () => import('@/account/ReconfirmPrivacyCtrl.vue')), beforeEnter: isKnown },

  screen('/home', () => import('@/entries/home/HomeCtrl.vue'), true),
  screen('/dashboard', () => import('@/dashboard/DashboardMobileCtrl.vue'), true),
  screen('/analytics', () => import('@/analytics/AnalyticsCtrl.vue'), true),
  screen('/statistics/:type', () => import('@/analytics/TmStatDiagsCtrl.vue'), true),
  screen('/notifications', () => import('@/ui/notifications/NotificationsCtrl.vue')),
  { path: '/fwd/:actionID(\\d+)', component: later, beforeEnter: [needsSession, forwards] },
  screen('/search', () => import('@/entries/search/SearchCtrl.vue'), true),
  { path: '/barcode/:q', redirect: to => ({ path: '/search', query: { q: to.params.q } }) },
  screen('/memorized', () => import('@/entries/memorized/MemorizedCtrl.vue'), true),
  screen('/drafts', () => import('@/entries/drafts/DraftsCtrl.vue')),
  screen('/feedback', () => import('@/entries/feedback/FeedbackCtrl.vue')),

  ...Object.values(ofAreas).flat(),
  screen('/mobileTag/:tagtype/code/:tagcode', tag),
  screen('/mobileTag/:tagtype/code/:tagcode/edit', tag),
  screen('/mobileTagMultiCreate', () => import('@/operations/tags/MultiCreateTagsCtrl.vue')),

  screen('/settings', () => import('@/account/SettingsOverviewCtrl.vue')),
  screen('/settings/profileSettings', () => import('@/entries/profile/ProfileSettingsCrtl.vue')),
  screen('/settings/pushNotifications', () => import('@/account/SettingsPushNotificationsCtrl.vue')),
  screen('/settings/emailSettings', () => import('@/account/SettingsEmailSettingsCtrl.vue')),
  screen('/settings/pmsFields', () => import('@/operations/pms/PmsFieldsCtrl.vue')),

  { path: '/:unknown(.*)*', redirect: '/' },
]

export function installRoutes() {
  for (const route of routes) router.addRoute(route)
}

/** What makes a screen the same one: its path, and its query where it doesn't follow that by itself. */
export const screenKey = (route: RouteLocationNormalized) => (route.meta.keeps ? route.path : route.fullPath)
