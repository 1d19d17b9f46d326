import { appHistory } from '@/core/appHistory.ts'
import { autoLogin } from '@/core/autoLogin.ts'
import { router } from '@/core/router.ts'
import { user } from '@/core/user.ts'
import type { Component } from 'vue'
import type { NavigationGuard, RouteLocationNormalized, RouteRecordRaw } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /** A changed query is told to the screen; otherwise the screen is made anew. */
    keeps?: boolean
    /** The screen stands alone, without top bar and menu, and needs no session. */
    open?: boolean
  }
}

type Screen = () => Promise<{ default: Component }>

const later: Screen = () => import('@/ui/LaterCtrl.vue')
const login: Screen = () => import('@/account/LoginCtrl.vue')

/** Restores the session if there is one; whoever has none signs in first and lands here afterwards. */
const needsSession: NavigationGuard = async to => {
  if (user.isLoggedIn() || (await autoLogin.run())) return true
  appHistory.setStartupUrl(to.fullPath)
  const { error, username } = to.query
  return { path: '/', query: { error, username }, replace: true }
}

const startsWithSession: NavigationGuard = async () => {
  if (user.isLoggedIn()) return { path: '/home', replace: true }
  return !(await autoLogin.run()) || { path: appHistory.getStartupUrl(), replace: true }
}

const screen = (path: string, component: Screen, keeps = false): RouteRecordRaw => ({
  path,
  component,
  beforeEnter: needsSession,
  meta: { keeps },
})
const openScreen = (path: string, component: Screen): RouteRecordRaw => ({ path, component, meta: { open: true } })

const routes: RouteRecordRaw[] = [
  { ...openScreen('/', login), beforeEnter: startsWithSession },
  { ...openScreen('/login', login), beforeEnter: startsWithSession },
  openScreen('/user/forgotPWD', () => import('@/account/ForgotPWDCtrl.vue')),
  screen('/home', () => import('@/ui/HomeCtrl.vue'), true),
  screen('/dashboard', later, true),
  openScreen('/importantSettings', later),
  openScreen('/reconfirmPrivacy', later),
  screen('/notifications', later),
  screen('/search', later),
  screen('/barcode/:q', later),
  screen('/mobileTag/:tagtype/code/:tagcode', later),
  screen('/mobileTagMultiCreate', later),
  screen('/mobileTag/:tagtype/code/:tagcode/edit', later),

  screen('/handover/detail/:ID', later),
  screen('/handover/detail/:ID/chat', later),
  screen('/handovers', later, true),
  screen('/handovers/create/:quorlID', later),
  screen('/handovers/edit/:id', later),

  screen('/assets', later),
  screen('/assets/detail/:ID', later),
  screen('/assets/create/:quorlID', later),
  screen('/assets/edit/:assetID', later),
  screen('/assets/copy/:assetID/:copy', later),
  screen('/assets/replace/:assetID/:replace', later),
  screen('/assets/measurement/:ID', later),

  screen('/moments', later, true),
  screen('/news', later, true),
  screen('/news/create/:quorlID', later),
  screen('/news/detail/:ID', later),
  screen('/news/edit/:id', later),
  screen('/ideas', later, true),
  screen('/ideas/create/:quorlID', later),
  screen('/ideas/edit/:id', later),
  screen('/ideas/detail/:id', later),
  screen('/memorized', later),
  screen('/drafts', later),

  screen('/tasks', later, true),
  screen('/tasks/detail/:taskID/:dayID', later),
  screen('/tasks/create/:quorlID', later),
  screen('/tasks/create/:quorlID/roomLocation/:roomLocation', later),
  screen('/walk/create/:quorlID', later),
  screen('/walk/edit/:taskID/:dayID/:editMode?', later),
  screen('/walk/setup/:taskID/:dayID/:editMode?', later),
  screen('/tasks/edit/:taskID/:dayID/:editMode?', later),
  screen('/repair', later, true),
  screen('/repair/edit/:taskID/:dayID/:type', later),
  screen('/repair/detail/:taskID/:dayID', later),
  screen('/repair/create/:quorlID/:type/:locationID?', later),
  screen('/guest', later, true),
  screen('/guest/edit/:taskID/:dayID/:type', later),
  screen('/guest/detail/:taskID/:dayID', later),
  screen('/guest/create/:quorlID/:type/:locationID?', later),

  screen('/housekeeping', later, true),
  screen('/housekeeping/detail/:id', later, true),
  screen('/housekeeping/overview', later, true),
  screen('/ppm', later, true),
  screen('/ppm/detail/:id', later, true),
  screen('/ppm/overview', later, true),

  screen('/tmTool/:toolName', later, true),
  screen('/tmTool/:toolName/create/:quorlID/:locationID?', later),
  screen('/tmTool/:toolName/edit/:taskID/:dayID', later),
  screen('/tmTool/:toolName/detail/:taskID/:dayID', later),

  screen('/handbooks', later, true),
  screen('/handbooks/create/:quorlID', later),
  screen('/handbooks/edit/:articleID', later),
  screen('/handbooks/detail/:id', later),
  screen('/feedback', later),
  screen('/user/detail/:id?', later, true),
  screen('/user', later, true),

  screen('/calendar', later, true),
  screen('/calendar/detail/:taskID/:dayID', later),
  screen('/calendar/createApp/:quorlID', later),
  screen('/calendar/edit/:taskID/:dayID/:editMode?', later),

  screen('/settings', () => import('@/account/SettingsOverviewCtrl.vue')),
  screen('/settings/profileSettings', later),
  screen('/settings/pushNotifications', later),
  screen('/settings/emailSettings', later),
  openScreen('/newVersion', later),

  { path: '/:unknown(.*)*', redirect: '/' },
]

export function installRoutes() {
  for (const route of routes) router.addRoute(route)
}

/** What makes a screen the same one: its path, and its query where it doesn't follow that by itself. */
export const screenKey = (route: RouteLocationNormalized) => (route.meta.keeps ? route.path : route.fullPath)
