import { shallowRef, type Component } from 'vue'

interface MomentsStream {
  /** Takes the quorl or the person whose moments are meant. */
  component: Component
  /** Whether this person may read any. */
  canRead: () => boolean
}

/** Shown on the start page and with people. It lives further up in the house, so main.ts hands it over. */
export const momentsStream = shallowRef<MomentsStream>()
