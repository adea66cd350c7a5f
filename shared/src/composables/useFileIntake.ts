import { ref } from 'vue'

export interface FileIntakeOptions {
  /** Gets the first dropped file, or nothing when a drop brought none; and the first pasted picture. */
  take: (file: File | undefined) => void
  /** Nothing is taken now. */
  locked: () => boolean
}

/**
 * Files that are dragged onto a layer, and pictures that are pasted there. Bind `listeners` to the layer itself, so
 * that a file let go beside its card doesn't open in place of the page.
 */
export function useFileIntake({ take, locked }: FileIntakeOptions) {
  /** The browser reports each element of the card that the pointer enters and leaves. */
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
