// What watches a presentation that is sent while no screen shows it. It is loaded without the editor.

export { watchComments } from '../../point/model/commentMerging'
