import { router } from '@/core/pages/router.ts'
import type { BoardType } from '@api/dashboard/records.ts'

/** What else one can look at each morning. */
const screens: Record<BoardType, string> = { dashboard: '/home', analytics: '/analytics', mobileAppBoard: '/dashboard' }

export const switchBoard = (type: BoardType) => void router.push(screens[type])
