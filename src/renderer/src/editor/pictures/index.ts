// Pictures of the text: the commands that change the selected one, and the jobs that take longer.
export {
  applyCrop,
  cropToRatio,
  resetPicture,
  SMALLEST,
  seenSize,
  selectedImage,
  setLook,
  setPictureStyle,
  shownSize,
  sizeAt,
} from './commands'
export {
  changePicture,
  changePixels,
  compressPictures,
} from './jobs'
