/** The tables of the sample shop. */
export const shopTables = [
  `CREATE TABLE customers (
    id INT UNSIGNED NOT NULL AUTO_INCREMENT PRIMARY KEY,
    first_name VARCHAR(40) NOT NULL,
    last_name VARCHAR(40) NOT NULL,
    email VARCHAR(120) NOT NULL COMMENT 'Also the name to sign in with',
    city VARCHAR(60) NOT NULL,
    country CHAR(2) NOT NULL COMMENT 'ISO 3166 code',
    newsletter TINYINT(1) NOT NULL DEFAULT 0,
    created_at TIMESTAMP NOT NULL DEFAULT CURRENT_TIMESTAMP,
    UNIQUE KEY email (email),
    KEY name (last_name, first_name)
  ) COMMENT = 'People who have an account'`,
  `CREATE TABLE products (
    id INT UNSIGNED NOT NULL AUTO_INCREMENT PRIMARY KEY,
    name VARCHAR(80) NOT NULL,
    category ENUM('kitchen', 'garden', 'office', 'travel', 'outdoor') NOT NULL,
    price DECIMAL(8,2) UNSIGNED NOT NULL,
    stock INT NOT NULL DEFAULT 0,
    colors SET('black', 'white', 'red', 'green', 'blue') DEFAULT NULL,
    details JSON,
    UNIQUE KEY name (name),
    CONSTRAINT price_is_positive CHECK (price > 0)
  ) COMMENT = 'Everything the shop sells'`,
  `CREATE TABLE orders (
    id INT UNSIGNED NOT NULL AUTO_INCREMENT PRIMARY KEY,
    customer_id INT UNSIGNED NOT NULL,
    status ENUM('new', 'paid', 'shipped', 'delivered', 'cancelled') NOT NULL DEFAULT 'new',
    ordered_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
    shipped_at DATETIME DEFAULT NULL,
    note VARCHAR(200) DEFAULT NULL,
    KEY ordered_at (ordered_at),
    CONSTRAINT order_of_customer FOREIGN KEY (customer_id) REFERENCES customers (id)
  ) AUTO_INCREMENT = 10001`,
  `CREATE TABLE order_items (
    order_id INT UNSIGNED NOT NULL,
    line SMALLINT UNSIGNED NOT NULL,
    product_id INT UNSIGNED NOT NULL,
    quantity SMALLINT UNSIGNED NOT NULL DEFAULT 1,
    price DECIMAL(8,2) NOT NULL COMMENT 'The price on the day of the order',
    amount DECIMAL(10,2) GENERATED ALWAYS AS (quantity * price) STORED,
    PRIMARY KEY (order_id, line),
    CONSTRAINT item_of_order FOREIGN KEY (order_id) REFERENCES orders (id) ON DELETE CASCADE,
    CONSTRAINT item_is_product FOREIGN KEY (product_id) REFERENCES products (id)
  )`,
  `CREATE TABLE price_changes (
    id INT UNSIGNED NOT NULL AUTO_INCREMENT PRIMARY KEY,
    product_id INT UNSIGNED NOT NULL,
    old_price DECIMAL(8,2) NOT NULL,
    new_price DECIMAL(8,2) NOT NULL,
    changed_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
    KEY product_id (product_id)
  ) COMMENT = 'Filled by the trigger on products'`,
];

/** What works on them: a view, routines, a trigger and an event. */
export const shopObjects = [
  `CREATE VIEW order_overview AS
SELECT o.id, o.ordered_at, o.status, CONCAT(c.first_name, ' ', c.last_name) AS customer,
  COUNT(*) AS items, SUM(i.amount) AS total
FROM orders o
JOIN customers c ON c.id = o.customer_id
JOIN order_items i ON i.order_id = o.id
GROUP BY o.id, o.ordered_at, o.status, customer`,
  `CREATE FUNCTION order_total(order_number INT UNSIGNED) RETURNS DECIMAL(10,2)
READS SQL DATA
COMMENT 'What an order costs'
RETURN (SELECT SUM(amount) FROM order_items WHERE order_id = order_number)`,
  `CREATE PROCEDURE customer_report(IN customer_number INT UNSIGNED)
READS SQL DATA
COMMENT 'A customer, and below all orders of that customer'
BEGIN
  SELECT id, first_name, last_name, email, city, country FROM customers WHERE id = customer_number;
  SELECT id, ordered_at, status, order_total(id) AS total
  FROM orders WHERE customer_id = customer_number ORDER BY ordered_at DESC;
END`,
  `CREATE TRIGGER keep_old_price AFTER UPDATE ON products FOR EACH ROW
BEGIN
  IF NEW.price <> OLD.price THEN
    INSERT INTO price_changes (product_id, old_price, new_price) VALUES (NEW.id, OLD.price, NEW.price);
  END IF;
END`,
  `CREATE EVENT forget_old_prices ON SCHEDULE EVERY 1 DAY
COMMENT 'Keeps one year of price changes'
DO DELETE FROM price_changes WHERE changed_at < NOW() - INTERVAL 1 YEAR`,
];
