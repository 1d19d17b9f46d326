import { router } from '@/core/pages/router.ts'
import type { BoardType } from '@api/dashboard/records.ts'

/** The path of each dashboard. */
const urls: Record<BoardType, string> = { dashboard: '/home', analytics: '/analytics', mobileAppBoard: '/dashboard' }

export const switchBoard = (type: BoardType) => void router.push(urls[type])
