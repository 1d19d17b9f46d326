import { pushService } from '@/core/notifications/pushService.ts'
import { RequestError } from '@/core/requests/request.ts'
import { onResume } from '@/device/lifecycle.ts'
import { push } from '@/device/push.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { onScopeDispose, ref } from 'vue'

export const unavailableText = () =>
  lang.t('This browser can’t notify you while the app is closed. Check the bell at the top instead.', 'user')

/** Returns the state of push notifications on this device, and a function that asks for permission. */
export function usePush() {
  const state = ref(push.state())
  // Check again when the app is resumed: the user may have changed the permission in the phone's settings.
  onScopeDispose(onResume(() => (state.value = push.state())))
  return {
    state,
    async ask() {
      state.value = await push.ask()
      if (state.value !== 'allowed') return
      const failure = await pushService.register()
      if (!failure) return
      if (failure instanceof RequestError) return void errorHandler.errorMessage(failure)
      state.value = 'unavailable'
      void confirmModal.showMessage({ headline: lang.t('Push notifications', 'user'), text: unavailableText() })
    },
  }
}
