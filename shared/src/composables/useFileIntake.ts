import { ref } from 'vue'

interface FileIntakeOptions {
  /** Called with the first dropped file or pasted picture; with undefined when a drop contained no file. */
  take: (file: File | undefined) => void
  /** While it returns true, files are ignored. */
  locked: () => boolean
}

/**
 * Accepts files that the user drops on a dialog, and pictures that they paste. Bind `listeners` to the whole layer: a
 * file dropped beside the dialog would otherwise replace the page.
 */
export function useFileIntake({ take, locked }: FileIntakeOptions) {
  /** How many nested elements the pointer is over: the browser fires these events for each of them. */
  const entered = ref(0)

  const bringsFiles = (event: DragEvent) => event.dataTransfer?.types.includes('Files') ?? false
  const isBeside = (event: DragEvent) => event.target === event.currentTarget

  const listeners = {
    onDragenter(event: DragEvent) {
      if (bringsFiles(event) && !isBeside(event) && !locked()) entered.value++
    },
    onDragleave(event: DragEvent) {
      if (bringsFiles(event) && !isBeside(event) && entered.value > 0) entered.value--
    },
    onDragover(event: DragEvent) {
      if (!event.dataTransfer || !bringsFiles(event)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = locked() ? 'none' : 'copy'
    },
    onDrop(event: DragEvent) {
      if (!bringsFiles(event)) return
      event.preventDefault()
      entered.value = 0
      if (!locked()) take(event.dataTransfer?.files[0])
    },
    onPaste(event: ClipboardEvent) {
      const picture = pastedPicture(event.clipboardData)
      if (!picture) return
      event.preventDefault()
      take(picture)
    },
  }

  return { entered, listeners }
}

function pastedPicture(data: DataTransfer | null): File | undefined {
  const isPicture = ({ type }: { type: string }) => type.startsWith('image/')
  const item = [...(data?.items ?? [])].find((each) => each.kind === 'file' && isPicture(each))
  return item?.getAsFile() ?? [...(data?.files ?? [])].find(isPicture)
}
