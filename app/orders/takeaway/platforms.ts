import { html } from 'lit-html';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';

/** Explains how to enter orders of delivery platforms. */
export const explainPlatforms = () =>
  showCustomAlert(
    spoken(
      html`
        <p>Per inserire un ordine da Glovo, JustEat o Deliveroo:</p>
        <ol>
          <li>Nel nome cliente scrivi il nome dell'app e l'ID dell'ordine (es. <b>GLOVO - #49A2</b>).</li>
          <li>Imposta l'orario richiesto dal rider.</li>
          <li>Imposta lo stato pagamento su <b>✅ GIÀ PAGATO</b>.</li>
        </ol>
      `,
      html`
        <p>To enter an order from Glovo, JustEat or Deliveroo:</p>
        <ol>
          <li>As the customer, write the app's name and the order's number (e.g. <b>GLOVO - #49A2</b>).</li>
          <li>Set the time that the rider has asked for.</li>
          <li>Set the payment to <b>✅ PAID</b>.</li>
        </ol>
      `,
    ),
    spoken('Info Piattaforme Delivery', 'Delivery platforms'),
    'ℹ️',
  );
