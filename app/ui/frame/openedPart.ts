import { lazyComponent, type Load } from '@/core/pages/lazy.ts'
import type { Component, Ref } from 'vue'
import { tellNotLoaded } from '../dialogs/uncaughtErrors.ts'

/** What somebody opens by a tap. Where its file can't be had it closes and says so, and the next tap asks again. */
export const openedPart = <Part extends Component>(load: Load<Part>, isOpen: Ref<boolean>) =>
  lazyComponent(load, {
    missed() {
      if (!isOpen.value) return
      isOpen.value = false
      void tellNotLoaded()
    },
  })
