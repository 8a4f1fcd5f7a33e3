// Prints the page that a design window hands over; see src/app/reports/print.ts.
const channel = new BroadcastChannel(`print-${location.hash.slice(1)}`);
const frame = document.querySelector('iframe');

function printFrame() {
  document.title = frame.contentDocument.title;
  try {
    frame.contentWindow.addEventListener('afterprint', () => setTimeout(close, 500));
    frame.contentWindow.focus();
    frame.contentWindow.print();
    channel.postMessage({ done: true });
    // A browser without a window never says that it has printed.
    setTimeout(close, 60_000);
  } catch (error) {
    channel.postMessage({ failed: error.message });
    close();
  }
}

channel.onmessage = ({ data }) => {
  frame.onload = () => setTimeout(printFrame, 250);
  frame.srcdoc = data;
};
channel.postMessage({ ready: true });
