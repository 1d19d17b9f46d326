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

const page = <Props extends object>(
  path: string,
  component: PageModule<Props>,
  keeps = false,
  ...[props]: object extends Props ? [] : [props: Props]
): RouteRecordRaw => ({
  path,
  props: props ?? false,
  component: lazyModule(component),
  beforeEnter: keeps ? [needsSession, paintFirst] : needsSession,
  meta: { keeps },
})
const publicPage = (path: string, component: PageModule): RouteRecordRaw => ({
  path,
  component: lazyModule(component),
  meta: { open: true },
})

const overview = (path: string, flavour: Flavour): RouteRecordRaw => ({
  ...page(path, dayOverview, true, { flavour }),
  beforeEnter: [needsSession, needsRights, paintFirst],
})

/** The lists and entries of each area. */
const areaRoutes: Record<Area, RouteRecordRaw[]> = {
  handover: [
    page('/handovers', postList, true, { kind: 'handover' }),
    page('/handovers/create/:quorlID', postForm, false, { kind: 'handover' }),
    page('/handovers/edit/:id', postForm, false, { kind: 'handover' }),
    page('/handover/detail/:ID', () => import('@/posts/HandoverDetailScreen.vue')),
    page('/handover/detail/:ID/chat', () => import('@/posts/handover/HandoverChatScreen.vue')),
  ],
  news: [
    page('/news', postList, true, { kind: 'news' }),
    page('/news/create/:quorlID', postForm, false, { kind: 'news' }),
    page('/news/edit/:id', postForm, false, { kind: 'news' }),
    page('/news/detail/:ID', postDetail, false, { kind: 'news' }),
  ],
  idea: [
    page('/ideas', postList, true, { kind: 'idea' }),
    page('/ideas/create/:quorlID', postForm, false, { kind: 'idea' }),
    page('/ideas/edit/:id', postForm, false, { kind: 'idea' }),
    page('/ideas/detail/:id', postDetail, false, { kind: 'idea' }),
  ],
  article: [
    page('/handbooks', () => import('@/posts/handbook/HandbooksCtrl.vue'), true),
    page('/handbooks/create/:quorlID', articleForm),
    page('/handbooks/edit/:articleID', articleForm),
    page('/handbooks/detail/:id', () => import('@/posts/handbook/HandbooksDetailCtrl.vue')),
  ],
  task: [
    page('/tasks', taskList, true, { kind: 'task' }),
    page('/tasks/detail/:taskID/:dayID', taskDetail),
    page('/tasks/create/:quorlID', taskForm),
    page('/tasks/create/:quorlID/roomLocation/:roomLocation', taskForm),
    page('/tasks/edit/:taskID/:dayID/:editMode?', taskForm),
    page('/walk/create/:quorlID', taskForm),
    page('/walk/edit/:taskID/:dayID/:editMode?', taskForm),
    page('/walk/setup/:taskID/:dayID/:editMode?', () => import('@/tasks/detail/WalkSetupCtrl.vue')),
  ],
  calendar: [
    page('/calendar', () => import('@/tasks/calendar/CalendarCtrl.vue'), true),
    page('/calendar/detail/:taskID/:dayID', () => import('@/tasks/calendar/EventDetailCtrl.vue')),
    page('/calendar/createApp/:quorlID', appointmentForm),
    page('/calendar/edit/:taskID/:dayID/:editMode?', appointmentForm),
  ],
  repair: [
    page('/repair', taskList, true, { kind: 'repair' }),
    page('/repair/detail/:taskID/:dayID', taskDetail),
    page('/repair/create/:quorlID/:type/:locationID?', taskForm),
    page('/repair/edit/:taskID/:dayID/:type/:editMode?', taskForm),
  ],
  guest: [
    page('/guest', taskList, true, { kind: 'guest' }),
    page('/guest/detail/:taskID/:dayID', taskDetail),
    page('/guest/create/:quorlID/:type/:locationID?', taskForm),
    page('/guest/edit/:taskID/:dayID/:type/:editMode?', taskForm),
  ],
  housekeeping: [
    {
      ...page('/housekeeping', workList, true, { flavour: 'housekeeping' }),
      beforeEnter: [needsSession, redirectManagers, paintFirst],
    },
    page('/housekeeping/detail/:id', workDetail, true, { flavour: 'housekeeping' }),
    overview('/housekeeping/overview', 'housekeeping'),
    page('/minibar/config/:quorlID', () => import('@/operations/minibar/MinibarConfigListCtrl.vue')),
    page('/minibar/:unitID', () => import('@/operations/minibar/MinibarCtrl.vue')),
  ],
  asset: [
    page('/assets', () => import('@/operations/assets/assetManagementCtrl.vue'), true),
    page('/assets/detail/:ID', assetDetail),
    page('/assets/create/:quorlID', assetForm),
    page('/assets/edit/:assetID', assetForm),
    page('/assets/copy/:assetID/:copy', assetForm),
    page('/assets/replace/:assetID/:replace', assetForm),
    page('/assets/measurement/:ID', assetDetail),
  ],
  ppm: [
    page('/ppm', workList, true, { flavour: 'ppm' }),
    page('/ppm/detail/:id', workDetail, true, { flavour: 'ppm' }),
    overview('/ppm/overview', 'ppm'),
  ],
  tool: [
    page('/tmTool/:toolName', () => import('@/tasks/TmToolsCtrl.vue'), true),
    page('/tmTool/:toolName/detail/:taskID/:dayID', taskDetail),
    page('/tmTool/:toolName/create/:quorlID/:locationID?', taskForm),
    page('/tmTool/:toolName/edit/:taskID/:dayID/:editMode?', taskForm),
  ],
  moment: [page('/moments', () => import('@/posts/moments/momentsCtrl.vue'), true)],
  report: [
    page('/reports', () => import('@/analytics/reports/ReportManagementCtrl.vue'), true),
    page('/reports/detail/:ID', () => import('@/analytics/reports/ReportDetailCtrl.vue')),
  ],
  user: [
    page('/user', () => import('@/account/members/UsersCtrl.vue'), true),
    page('/user/detail/:id?', () => import('@/account/members/UserCtrl.vue'), true),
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

  page('/home', () => import('@/entries/home/HomeCtrl.vue'), true),
  page('/dashboard', () => import('@/dashboard/DashboardMobileCtrl.vue'), true),
  page('/analytics', () => import('@/analytics/AnalyticsCtrl.vue'), true),
  page('/statistics/:type', () => import('@/analytics/TmStatDiagsCtrl.vue'), true),
  page('/notifications', () => import('@/ui/notifications/NotificationsCtrl.vue')),
  { path: '/fwd/:actionID(\\d+)', component: emptyPage, beforeEnter: [needsSession, redirectToEntry] },
  page('/search', () => import('@/entries/search/SearchCtrl.vue'), true),
  { path: '/barcode/:q', redirect: to => ({ path: '/search', query: { q: to.params.q } }) },
  page('/memorized', () => import('@/entries/memorized/MemorizedCtrl.vue'), true),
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
