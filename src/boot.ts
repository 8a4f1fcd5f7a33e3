import './ui/look/tokens.css';
import './ui/look/components.css';
import './ui/look/window.css';
