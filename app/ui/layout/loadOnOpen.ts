import { lazyComponent, type Load } from '@/core/pages/lazy.ts'
import type { Component, Ref } from 'vue'
import { reportNotLoaded } from '../dialogs/uncaughtErrors.ts'

/**
 * A component that is loaded when the user opens it. If that fails, it closes and an error is shown; the next tap tries
 * again.
 */
export const loadOnOpen = <Part extends Component>(load: Load<Part>, isOpen: Ref<boolean>) =>
  lazyComponent(load, {
    onRepeatedFailure() {
      if (!isOpen.value) return
      isOpen.value = false
      void reportNotLoaded()
    },
  })
