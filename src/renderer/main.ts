document.title = 'Zelvora Desktop'
