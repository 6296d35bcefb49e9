// The looks of a document and of the workspace that it stands in, in the order in which they build on each other.
import './document.css'
import './numberForms.css'
import '../view/features.css'
import '../pageLayout/pages.css'
import './workspace.css'
import './surfaces.css'
