import { reactive, ref } from 'vue'
import { failureText } from '@shared/lib/failureText'

/** Reports what became of the last action. */
export function useMessageLine() {
  const text = ref('')
  const isError = ref(false)

  function say(message: string, error = false): void {
    text.value = message
    isError.value = error
  }

  return reactive({
    text,
    isError,
    say,
    fail: (failure: unknown, fallback: string) => say(failureText(failure, fallback), true),
    clear: () => say(''),
  })
}

export type MessageLine = ReturnType<typeof useMessageLine>
