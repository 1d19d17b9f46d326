import { shallowRef, type Component } from 'vue'

interface MomentsStream {
  /** Component that shows the moments of a hotel or user. */
  component: Component
  /** Whether the user may read any moments. */
  canRead: () => boolean
}

/**
 * The moments that are shown on the home page and on the pages of users. Injected by main.ts, since `ui/` must not
 * import from `posts/`.
 */
export const momentsStream = shallowRef<MomentsStream>()
