import { afterPaint } from '@/core/afterPaint.ts'
import { rights } from '@/core/org/rights.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { lazyModule } from '@/core/pages/lazy.ts'
import { routeOfNotification } from '@/core/links/openActivity.ts'
import { router } from '@/core/pages/router.ts'
import { autoLogin } from '@/core/session/autoLogin.ts'
import { user } from '@/core/session/user.ts'
import { mayInQuorl, quorlsWithFlavour } from '@/operations/flavours.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { Area } from '@api/org/entryTypes.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { NavigationGuard, RouteLocationNormalized, RouteRecordRaw } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /** Whether the page stays mounted when only the query changes, and handles that itself. */
    keeps?: boolean
    /** Whether the page has no top bar and menu, and needs no session. */
    open?: boolean
  }
}

/** Imports the component of a page. The route has to set the props that the component requires. */
type PageModule<Props = object> = () => Promise<{ default: new () => { $props: Props } }>

const emptyPage = () => import('@/ui/layout/UnfinishedScreen.vue')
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

/** Restores the session if there is one. Otherwise the user signs in first, and then returns to this page. */
const needsSession: NavigationGuard = async to => {
  if (user.isLoggedIn() || (await autoLogin.run())) return true
  appHistory.setStartupUrl(to.fullPath)
  const { error, username } = to.query
  return { path: '/', query: { error, username }, replace: true }
}

/**
 * Lets the browser paint first, so that the menu closes before a long list renders. Detail pages don't need this, since
 * they render in steps.
 */
const paintFirst: NavigationGuard = async (_to, from) => {
  if (from.matched.length && !appHistory.isHistoryStep()) await afterPaint()
}

/** Users who manage rooms start with the overview. Links with a query lead to specific work, so they are left alone. */
const redirectManagers: NavigationGuard = async ({ query }) => {
  if (Object.keys(query).length) return true
  await rights.ready().catch(() => undefined)
  const quorlsWithRooms = quorlsWithFlavour('housekeeping')
  const managesRooms = quorlsWithRooms.some(({ ID }) => mayInQuorl('housekeeping', ID, 'manage', 'administrate'))
  return managesRooms ? { path: '/housekeeping/overview', replace: true } : true
}

/** Waits for the permissions. The overview needs to know in which hotels the user may manage rooms. */
const needsRights: NavigationGuard = async () => void (await rights.ready().catch(() => undefined))

/** Skips the login page if the last session can be restored. */
const skipIfLoggedIn: NavigationGuard = async () => {
  if (user.isLoggedIn()) return { path: '/home', replace: true }
  const isRestored = await autoLogin.run()
  return isRestored ? { path: appHistory.getStartupUrl(), replace: true } : true
}

/**
 * For pages that a signed-in user has to complete, such as the privacy confirmation. Other users sign in first, and
 * return to the page if it is still required.
 */
const needsUser: NavigationGuard = () => (user.get() ? true : { path: '/', replace: true })

/**
 * Signing out is a navigation, so that forms can ask about unsaved input first. This guard never resolves, because the
 * page is reloaded.
 */
const logOut: NavigationGuard = async () => {
  const wasLoggedIn = await user.setLoggedOut()
  return wasLoggedIn ? new Promise<never>(() => {}) : '/'
}

/** Emails and some push notifications link to the ID of a notification. Redirects to its entry. */
const redirectToEntry: NavigationGuard = async to => {
  try {
    const entryRoute = await routeOfNotification(String(to.params.actionID))
    const { path, query } = router.resolve(entryRoute ?? '/home')
    return { path, query, replace: true }
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return { path: '/home', replace: true }
  }
}

/** The props that a route has to set: none if the component requires none. */
type RequiredProps<Props> = object extends Props ? [] : [props: Props]

/** A page for signed-in users. It is created again when its address changes. */
const page = <Props extends object>(
  path: string,
  component: PageModule<Props>,
  ...[props]: RequiredProps<Props>
): RouteRecordRaw => ({
  path,
  props: props ?? false,
  component: lazyModule(component),
  beforeEnter: needsSession,
  meta: { keeps: false },
})
/** Like `page()`, for pages that stay mounted when only the query changes, such as lists with filters. */
const lastingPage = <Props extends object>(
  path: string,
  component: PageModule<Props>,
  ...props: RequiredProps<Props>
): RouteRecordRaw => ({
  ...page(path, component, ...props),
  beforeEnter: [needsSession, paintFirst],
  meta: { keeps: true },
})
const publicPage = (path: string, component: PageModule): RouteRecordRaw => ({
  path,
  component: lazyModule(component),
  meta: { open: true },
})

const overview = (path: string, flavour: Flavour): RouteRecordRaw => ({
  ...lastingPage(path, dayOverview, { flavour }),
  beforeEnter: [needsSession, needsRights, paintFirst],
})

/** The lists and entries of each area. */
const areaRoutes: Record<Area, RouteRecordRaw[]> = {
  handover: [
    lastingPage('/handovers', postList, { kind: 'handover' }),
    page('/handovers/create/:quorlID', postForm, { kind: 'handover' }),
    page('/handovers/edit/:id', postForm, { kind: 'handover' }),
    page('/handover/detail/:ID', () => import('@/posts/HandoverDetailScreen.vue')),
    page('/handover/detail/:ID/chat', () => import('@/posts/handover/HandoverChatScreen.vue')),
  ],
  news: [
    lastingPage('/news', postList, { kind: 'news' }),
    page('/news/create/:quorlID', postForm, { kind: 'news' }),
    page('/news/edit/:id', postForm, { kind: 'news' }),
    page('/news/detail/:ID', postDetail, { kind: 'news' }),
  ],
  idea: [
    lastingPage('/ideas', postList, { kind: 'idea' }),
    page('/ideas/create/:quorlID', postForm, { kind: 'idea' }),
    page('/ideas/edit/:id', postForm, { kind: 'idea' }),
    page('/ideas/detail/:id', postDetail, { kind: 'idea' }),
  ],
  article: [
    lastingPage('/handbooks', () => import('@/posts/handbook/HandbooksCtrl.vue')),
    page('/handbooks/create/:quorlID', articleForm),
    page('/handbooks/edit/:articleID', articleForm),
    page('/handbooks/detail/:id', () => import('@/posts/handbook/HandbooksDetailCtrl.vue')),
  ],
  task: [
    lastingPage('/tasks', taskList, { kind: 'task' }),
    page('/tasks/detail/:taskID/:dayID', taskDetail),
    page('/tasks/create/:quorlID', taskForm),
    page('/tasks/create/:quorlID/roomLocation/:locationID', taskForm),
    page('/tasks/edit/:taskID/:dayID/:editMode?', taskForm),
    page('/walk/create/:quorlID', taskForm),
    page('/walk/edit/:taskID/:dayID/:editMode?', taskForm),
    page('/walk/setup/:taskID/:dayID/:editMode?', () => import('@/tasks/detail/WalkSetupCtrl.vue')),
  ],
  calendar: [
    lastingPage('/calendar', () => import('@/tasks/calendar/CalendarCtrl.vue')),
    page('/calendar/detail/:taskID/:dayID', () => import('@/tasks/calendar/EventDetailCtrl.vue')),
    page('/calendar/createApp/:quorlID', appointmentForm),
    page('/calendar/edit/:taskID/:dayID/:editMode?', appointmentForm),
  ],
  repair: [
    lastingPage('/repair', taskList, { kind: 'repair' }),
    page('/repair/detail/:taskID/:dayID', taskDetail),
    page('/repair/create/:quorlID/:type/:locationID?', taskForm),
    page('/repair/edit/:taskID/:dayID/:type/:editMode?', taskForm),
  ],
  guest: [
    lastingPage('/guest', taskList, { kind: 'guest' }),
    page('/guest/detail/:taskID/:dayID', taskDetail),
    page('/guest/create/:quorlID/:type/:locationID?', taskForm),
    page('/guest/edit/:taskID/:dayID/:type/:editMode?', taskForm),
  ],
  housekeeping: [
    {
      ...lastingPage('/housekeeping', workList, { flavour: 'housekeeping' }),
      beforeEnter: [needsSession, redirectManagers, paintFirst],
    },
    lastingPage('/housekeeping/detail/:id', workDetail, { flavour: 'housekeeping' }),
    overview('/housekeeping/overview', 'housekeeping'),
    page('/minibar/config/:quorlID', () => import('@/operations/minibar/MinibarConfigListCtrl.vue')),
    page('/minibar/:unitID', () => import('@/operations/minibar/MinibarCtrl.vue')),
  ],
  asset: [
    lastingPage('/assets', () => import('@/operations/assets/assetManagementCtrl.vue')),
    page('/assets/detail/:ID', assetDetail),
    page('/assets/create/:quorlID', assetForm),
    page('/assets/edit/:assetID', assetForm),
    page('/assets/copy/:assetID/:copy', assetForm),
    page('/assets/replace/:assetID/:replace', assetForm),
    page('/assets/measurement/:ID', assetDetail),
  ],
  ppm: [
    lastingPage('/ppm', workList, { flavour: 'ppm' }),
    lastingPage('/ppm/detail/:id', workDetail, { flavour: 'ppm' }),
    overview('/ppm/overview', 'ppm'),
  ],
  tool: [
    lastingPage('/tmTool/:toolName', () => import('@/tasks/TmToolsCtrl.vue')),
    page('/tmTool/:toolName/detail/:taskID/:dayID', taskDetail),
    page('/tmTool/:toolName/create/:quorlID/:locationID?', taskForm),
    page('/tmTool/:toolName/edit/:taskID/:dayID/:editMode?', taskForm),
  ],
  moment: [lastingPage('/moments', () => import('@/posts/moments/momentsCtrl.vue'))],
  report: [
    lastingPage('/reports', () => import('@/analytics/reports/ReportManagementCtrl.vue')),
    page('/reports/detail/:ID', () => import('@/analytics/reports/ReportDetailCtrl.vue')),
  ],
  user: [
    lastingPage('/user', () => import('@/account/members/UsersCtrl.vue')),
    lastingPage('/user/detail/:id?', () => import('@/account/members/UserCtrl.vue')),
  ],
}

const routes: RouteRecordRaw[] = [
  { ...publicPage('/', login), beforeEnter: skipIfLoggedIn },
  { ...publicPage('/login', login), beforeEnter: skipIfLoggedIn },
  { ...publicPage('/logout', login), beforeEnter: logOut },
  publicPage('/user/forgotPWD', () => import('@/account/ForgotPWDCtrl.vue')),
  publicPage('/newVersion', () => import('@/account/NewVersionCtrl.vue')),
  {
    ...publicPage('/importantSettings', () => import('@/entries/firstSteps/ImportantSettingsCtrl.vue')),
    beforeEnter: needsUser,
  },
  { ...publicPage('/reconfirmPrivacy', () => import('@/account/ReconfirmPrivacyCtrl.vue')), beforeEnter: needsUser },

  lastingPage('/home', () => import('@/entries/home/HomeCtrl.vue')),
  lastingPage('/dashboard', () => import('@/dashboard/DashboardMobileCtrl.vue')),
  lastingPage('/analytics', () => import('@/analytics/AnalyticsCtrl.vue')),
  lastingPage('/statistics/:type', () => import('@/analytics/TmStatDiagsCtrl.vue')),
  page('/notifications', () => import('@/ui/notifications/NotificationsCtrl.vue')),
  { path: '/fwd/:actionID(\\d+)', component: emptyPage, beforeEnter: [needsSession, redirectToEntry] },
  lastingPage('/search', () => import('@/entries/search/SearchCtrl.vue')),
  { path: '/barcode/:q', redirect: to => ({ path: '/search', query: { q: to.params.q } }) },
  lastingPage('/memorized', () => import('@/entries/memorized/MemorizedCtrl.vue')),
  page('/drafts', () => import('@/entries/drafts/DraftsCtrl.vue')),
  page('/feedback', () => import('@/entries/feedback/FeedbackCtrl.vue')),

  ...Object.values(areaRoutes).flat(),
  page('/mobileTag/:tagtype/code/:tagcode', tag),
  page('/mobileTag/:tagtype/code/:tagcode/edit', tag),
  page('/mobileTagMultiCreate', () => import('@/operations/tags/MultiCreateTagsCtrl.vue')),

  page('/settings', () => import('@/account/SettingsOverviewCtrl.vue')),
  page('/settings/profileSettings', () => import('@/entries/profile/ProfileSettingsCrtl.vue')),
  page('/settings/pushNotifications', () => import('@/account/SettingsPushNotificationsCtrl.vue')),
  page('/settings/emailSettings', () => import('@/account/SettingsEmailSettingsCtrl.vue')),
  page('/settings/pmsFields', () => import('@/operations/pms/PmsFieldsScreen.vue')),

  { path: '/:unknown(.*)*', redirect: '/' },
]

export function installRoutes() {
  for (const route of routes) router.addRoute(route)
}

/**
 * Returns the key of a page, which is created again when its key changes. The key includes the query, unless the page
 * handles changes of the query itself.
 */
export const pageKey = (route: RouteLocationNormalized) => (route.meta.keeps ? route.path : route.fullPath)
