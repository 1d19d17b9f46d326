import { shallowRef, type Component } from 'vue'

interface MomentsStream {
  /** Shows the moments of the quorl or user that is passed to it. */
  component: Component
  /** Whether the user may read any moments. */
  canRead: () => boolean
}

/** Shown on the home page and on the pages of users. Injected by main.ts, since `ui/` must not import from `posts/`. */
export const momentsStream = shallowRef<MomentsStream>()
