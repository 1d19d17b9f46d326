import { pushService } from '@/core/pushService.ts'
import { resumes } from '@/device/lifecycle.ts'
import { push } from '@/device/push.ts'
import { onScopeDispose, ref } from 'vue'

/** Whether this phone tells what is new while the app is closed, and how its person lets it do so. */
export function usePush() {
  const state = ref(push.state())
  // She may come back from the settings of her phone.
  onScopeDispose(resumes(() => (state.value = push.state())))
  return {
    state,
    async ask() {
      state.value = await push.ask()
      if (state.value === 'allowed') await pushService.register()
    },
  }
}
